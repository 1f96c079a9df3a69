import type { FunctionComponent, ReactNode } from "react"
import { Progress, reportFailure } from "./guard"
import type { SlotDecorator, SlotName, SlotProps } from "./keys"

/** Named places on the screen that features wrap, extend or replace. */
export class SlotRegistry {
  private readonly decorators = new Map<string, SlotDecorator<any>[]>()

  decorate<K extends SlotName>(slot: K, decorator: SlotDecorator<SlotProps[K]>): void {
    const decorators = this.decorators.get(slot)
    if (decorators) decorators.push(decorator)
    else this.decorators.set(slot, [decorator])
  }

  /** What the decorators, the first one outermost, make of the fallback. One that throws is reported and skipped. */
  render<K extends SlotName>(
    slot: K,
    fallback: ((props: SlotProps[K]) => ReactNode) | null = null,
    props: SlotProps[K] = {} as SlotProps[K],
  ): ReactNode {
    const decorators = this.decorators.get(slot)
    if (!decorators) return fallback ? fallback(props) : null
    let index = 0
    let progress: Progress = Progress.Open
    let output: ReactNode
    let current = props
    const next = (passed?: SlotProps[K]): ReactNode => {
      if (passed !== undefined) current = passed
      const decorator = decorators[index++]
      if (!decorator) {
        progress = Progress.InDefault
        output = fallback ? fallback(current) : null
      } else {
        try {
          output = decorator(current, next)
        } catch (error) {
          if (progress === Progress.InDefault) throw error
          reportFailure(decorator, slot, error)
          if (progress === Progress.Open) return next()
        }
      }
      progress = Progress.Answered
      return output
    }
    return next()
  }

  /** A component that renders the slot with its own props. */
  register<K extends SlotName>(slot: K, fallback: (props: SlotProps[K]) => ReactNode): FunctionComponent<SlotProps[K]> {
    return props => this.render(slot, fallback, props)
  }
}
