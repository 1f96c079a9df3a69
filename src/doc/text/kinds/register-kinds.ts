import { AttributeType, registerAttribute, registerExclusiveGroup } from "../attribute-registry"
import { ColoredBackground, ColoredText } from "./colour-kinds"
import { Email, PhoneNumber } from "./contact"
import { DateAttribute } from "./date"
import { Bold, Italic, Underline } from "./formats"
import { Link } from "./link"
import { SearchMatch } from "./search-match"
import { Tag } from "./tag"

// These kinds are the stored format, so they don't wait for a provider: one that failed to start would make every edit
// strip them from the text. Their hook steps and controls do belong to providers.
//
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
