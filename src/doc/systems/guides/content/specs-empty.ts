import { addAtOnce, named, setUp } from "./writing"

/** One empty item, and nothing else. */
export default setUp(addAtOnce([named("empty", { nm: "", metadata: {} })], "ROOT"))
