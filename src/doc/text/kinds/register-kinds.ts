import { AttributeType, registerAttribute, registerExclusiveGroup } from "../attribute-registry"
import { ColoredBackground, ColoredText, recognisePastedColours } from "./colour-kinds"
import { Email, PhoneNumber } from "./contact"
import { DateAttribute } from "./date"
import { Bold, Italic, Underline } from "./formats"
import { highlightSearch } from "./highlight-search"
import { Link } from "./link"
import { SearchMatch } from "./search-match"
import { Tag } from "./tag"

// The latest colour is stored with its id, and ids decide how elements nest: keep this order.
registerAttribute("Bold", Bold, { isVisual: true })
registerAttribute("Italic", Italic, { isVisual: true })
registerAttribute("Underline", Underline, { isVisual: true })
registerAttribute("Link", Link, { isAtomic: true })
registerAttribute("Tag", Tag, { isAtomic: true })
registerAttribute("PhoneNumber", PhoneNumber, { isAtomic: true })
registerAttribute("Email", Email, { isAtomic: true })
registerAttribute("SearchMatch", SearchMatch)
registerAttribute("Date", DateAttribute, { isAtomic: true })
registerAttribute("ColoredText", ColoredText, { isVisual: true })
registerAttribute("ColoredBackground", ColoredBackground, { isVisual: true })
registerExclusiveGroup([AttributeType.ColoredBackground, AttributeType.ColoredText])

highlightSearch()
recognisePastedColours()
