import { templateLibrary } from "./template-library"
import { tutorial } from "./tutorial"
import { addAtOnce, isTouch, setUp, star, typeIn } from "./writing"

/** The whole tutorial and nine templates. */
export default setUp((isTouch ? typeIn : addAtOnce)([tutorial, templateLibrary]), star("advanced_tutorials"))
