import { named, setUp, star, typeIn } from "./writing"

const target = "daily-notes"

/** Makes an item that gets a child for every day. */
export default setUp(
  typeIn([named(target, { nm: "Daily notes", metadata: {} })], "ROOT"),
  star(target),
  { actionType: "startupLoc", target },
  { actionType: "dailyNotes", target },
  { actionType: "zoom", target, blur: false },
)
