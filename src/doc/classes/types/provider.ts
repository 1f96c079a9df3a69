import type { Provider } from "../../../metal/app"
import { getMainProjectTreeIfReady } from "../../lookups/open-trees"
import type { ItemRecord } from "../../model/item-record"
import { registerCoreDecorator } from "../core-decorators"
import { BacklinksDecorator } from "../decorators/backlinks-decorator"
import { SourceMirrorDecorator } from "../decorators/source-mirror-decorator"
import type { Item, MetadataObject, MirrorMetadata } from "../item"
import { registerDependencies } from "../item-factory"
import { isMirror } from "../mirrors/is-mirror"
import { ProjectItem } from "../project-item"
import { ProjectReference } from "../project-reference"
import { VirtualProjectReference } from "../virtual-project-reference"
import { assignType } from "./assign-type"
import { MirrorItem } from "./mirror-item"

declare module "../../../metal/keys" {
  interface Services {
    /** Makes an item from a record, or with `register` puts an item of another type in the place of one. */
    "item:assign-type": (
      value: Item | (ItemRecord & { pa?: Item; pt?: unknown }),
      register?: boolean,
      parent?: Item,
    ) => Item
    /** The item, or the record of one to be made, shows another item. */
    "is-mirror": (value: Item | { metadata?: any }) => boolean
    /** What a mirror shows; empty for other items. */
    "mirror-metadata": (item: Item) => MirrorMetadata
    /** The metadata of a mirror's own record; empty for other items. */
    "mirror-item-metadata": (item: Item) => Partial<MetadataObject>
    /** The mirrors that show the item, or that show what it shows. */
    "mirrors-of": (item: Item) => Item[]
    /** Puts an independent copy in a mirror's place. Answers the copy, or the item when that would be too large. */
    "detach-mirror": (item: Item) => Item
  }
}

/** Item types, and what other features ask about mirrors. No item can be made before it is registered. */
const itemTypesProvider: Provider = {
  name: "doc/item-types",

  register(app) {
    registerDependencies({ getMainProjectTreeIfReady }, ProjectReference, VirtualProjectReference, ProjectItem)
    // The later one is the outer one: `BacklinksDecorator` has to run around what an original does for its mirrors.
    registerCoreDecorator(SourceMirrorDecorator)
    registerCoreDecorator(BacklinksDecorator)
    app.resolver("item:assign-type", () => assignType)
    app.resolver("is-mirror", () => isMirror)
    app.resolver("mirror-metadata", () => item => item.identity.mirroringMetadata ?? {})
    app.resolver(
      "mirror-item-metadata",
      () =>
        ({ identity }) =>
          identity instanceof MirrorItem ? identity.itemMetadata : {},
    )
    // Asked of every row and in every search: `featured` would make the decorators of each item.
    app.resolver(
      "mirrors-of",
      () => item =>
        SourceMirrorDecorator.isIdle(item.toDestination())
          ? []
          : (item.featured("sourceMirror")?.mirrorRootItems ?? []),
    )
    app.resolver(
      "detach-mirror",
      () => item => (item.identity instanceof MirrorItem ? item.identity : new SourceMirrorDecorator(item)).unmirror(),
    )
  },
}

export default itemTypesProvider
