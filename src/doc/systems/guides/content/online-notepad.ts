import { named, setUp, typeIn } from "./writing"

/** One line to write in, for a visitor without an account. */
export default setUp(typeIn([named("firstBullet", "")]))
