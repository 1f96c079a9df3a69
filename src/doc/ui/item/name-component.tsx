import { hooks } from "../../../metal/registries"
import { ErrorBoundary } from "../../../org/errors/error-boundary"
import type { Item } from "../../classes/item"
import { ItemContentEditable } from "./content/content-editable"
import type { NameComponent } from "./row-hooks"

const editableName = () => ItemContentEditable as NameComponent
/** One wrapper for each component: a new one would make React drop the element that has the caret. */
const guarded = new WeakMap<NameComponent, NameComponent>()

/** The component that shows an item's name. Where a feature's own one fails, the editable text stands in. */
export function nameComponentOf(item: Item): NameComponent {
  const Name = hooks("item:name-component", item, editableName)
  if (Name === editableName()) return Name
  let Guarded = guarded.get(Name)
  if (!Guarded) {
    Guarded = props => (
      <ErrorBoundary fallback={() => <ItemContentEditable {...props} />} retryFor={props.version}>
        <Name {...props} />
      </ErrorBoundary>
    )
    guarded.set(Name, Guarded)
  }
  return Guarded
}
