import type { Provider } from "../../../metal/app"
import { registerCoreDecorator } from "../core-decorators"
import { BacklinksDecorator } from "./backlinks-decorator"
import { SourceMirrorDecorator } from "./source-mirror-decorator"

// In this order: backlinks then act before, and around, what an original does for its mirrors.
registerCoreDecorator(SourceMirrorDecorator)
registerCoreDecorator(BacklinksDecorator)

/** The decorators of the item model itself. They stand as soon as this module has loaded, before any feature's. */
const coreDecoratorsProvider: Provider = { name: "doc/core-item-decorators" }

export default coreDecoratorsProvider
