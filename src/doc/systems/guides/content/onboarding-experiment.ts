import { starterOutline } from "./starter-outline"
import { addAtOnce, Click, pause, setUp, star, tooltip, typeIn, zoom } from "./writing"

/** The first guide of a new user. */
export default setUp(
  typeIn(starterOutline, "ROOT"),
  star("features"),
  star("ROOT", "#today"),
  zoom("welcome"),
  // Takes the caret: the user can write without looking for a place first.
  addAtOnce([""], "welcome"),
  pause(2000),
  tooltip({ target: "powerful", text: `${Click} this bullet` }),
)
