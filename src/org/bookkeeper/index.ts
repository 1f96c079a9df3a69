export { Bookkeeper, trackAppEvent } from "./bookkeeper"
export { Fact } from "./fact"
export { Trackable } from "./trackable"
