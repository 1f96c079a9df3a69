import { computed, makeObservable, observable, runInAction } from "mobx"
import { observer } from "mobx-react-lite"
import { type Key, type ReactNode, type RefCallback, useEffect, useRef, useState } from "react"
import type { Item } from "../../classes/item"

export interface Point {
  x: number
  y: number
}

/** Something outside the outline that items can be dropped on, such as a day of the calendar. */
export interface DropTarget {
  /** In the window. */
  rect(): DOMRect | null | undefined
  /** `item` is the one that was grabbed, `items` all that came with it. */
  accept(drop: { item: Item; items: Item[] }): void
}

export interface DropTargetHandle {
  remove(): void
  /** Observable: the dragged item is over this target. */
  readonly hovered: boolean
}

export class DropTargetRegistry {
  private readonly targets = observable.set<DropTarget>([], { deep: false })

  /** `point` is observable, and answers nothing while no item is dragged. */
  constructor(private readonly point: () => Point | null) {
    makeObservable(this, { hovered: computed })
  }

  get hovered(): DropTarget | undefined {
    const point = this.point()
    return point ? this.find(point) : undefined
  }

  add(target: DropTarget): DropTargetHandle {
    runInAction(() => this.targets.add(target))
    const isHovered = computed(() => this.hovered === target)
    return {
      remove: () => void runInAction(() => this.targets.delete(target)),
      get hovered() {
        return isHovered.get()
      },
    }
  }

  find({ x, y }: Point): DropTarget | undefined {
    for (const target of this.targets) {
      const rect = target.rect()
      if (rect && rect.left < x && x < rect.right && rect.top < y && y < rect.bottom) return target
    }
    return undefined
  }

  /** A React hook: the target is registered while the component is shown. The first render has no handle yet. */
  use(make: () => DropTarget): DropTargetHandle | undefined {
    const [target] = useState(make)
    const [handle, setHandle] = useState<DropTargetHandle>()
    useEffect(() => {
      const added = this.add(target)
      setHandle(added)
      return added.remove
    }, [target])
    return handle
  }
}

/** Draws a target. It gives `ref` to the element that takes the drop. */
export type DropTargetRenderer = (props: { ref: RefCallback<Element>; handle?: DropTargetHandle }) => ReactNode

export interface DropTargetOptions extends Pick<DropTarget, "accept"> {
  key?: Key
}

interface Props extends DropTargetOptions {
  targets: DropTargetRegistry
  render: DropTargetRenderer
}

export const DropTargetView = observer(function Target({ targets, render, accept }: Props) {
  const element = useRef<Element>(null)
  const [ref] = useState(() => (shown: Element | null) => void (element.current = shown))
  const latestAccept = useRef(accept)
  latestAccept.current = accept
  const handle = targets.use(() => ({
    rect: () => element.current?.getBoundingClientRect(),
    accept: drop => latestAccept.current(drop),
  }))
  return render({ ref, handle })
})
