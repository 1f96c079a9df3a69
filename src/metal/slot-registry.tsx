import type { FunctionComponent, ReactNode } from "react"
import type { SlotDecorator, SlotName, SlotProps } from "./keys"

/** Named places on the screen that features wrap, extend or replace. */
export class SlotRegistry {
  private readonly decorators = new Map<string, SlotDecorator<any>[]>()

  decorate<K extends SlotName>(slot: K, decorator: SlotDecorator<SlotProps[K]>): void {
    const decorators = this.decorators.get(slot)
    if (decorators) decorators.push(decorator)
    else this.decorators.set(slot, [decorator])
  }

  /** What the decorators, the first one outermost, make of the fallback. */
  render<K extends SlotName>(
    slot: K,
    fallback: ((props: SlotProps[K]) => ReactNode) | null = null,
    props: SlotProps[K] = {} as SlotProps[K],
  ): ReactNode {
    const decorators = this.decorators.get(slot) ?? []
    let index = 0
    let current = props
    const next = (passed?: SlotProps[K]): ReactNode => {
      if (passed !== undefined) current = passed
      const decorator = decorators[index++]
      if (decorator) return decorator(current, next)
      return fallback ? fallback(current) : null
    }
    return next()
  }

  /** A component that renders the slot with its own props. */
  register<K extends SlotName>(slot: K, fallback: (props: SlotProps[K]) => ReactNode): FunctionComponent<SlotProps[K]> {
    return props => this.render(slot, fallback, props)
  }
}
