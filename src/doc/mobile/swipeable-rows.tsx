import { type PropsWithChildren, type TouchEvent, useEffect, useRef, useState } from "react"
import { createPortal } from "react-dom"
import { hooks, ioc } from "../../metal/registries"
import { type Swipe, SwipeDirection, useHorizontalSwipe } from "../../org/kit/hooks/use-horizontal-swipe"
import { useRedraw } from "../../org/kit/hooks/use-redraw"
import { Spring } from "../../org/kit/sheets/spring"
import { listen } from "../../org/platform/listen"
import { guides } from "../../org/ports/guides"
import { getAppState } from "../../org/state/store"
import type { Item } from "../classes/item"
import { toggleComplete } from "../commands/completion"
import { getProject, getProjectReferenceFromElement } from "../screen/rows"
import { SwipeActions } from "./swipe-actions"

declare module "../../metal/keys" {
  interface HookValues {
    /** Completes the item, unless a step takes the swipe for something else. */
    "mobile:item:swipe-right:success": Item
  }
}

const SUCCESS_DISTANCE = 100

/**
 * Lets the names of the rows inside be swiped: to the right to complete their item, to the left for its actions. One set
 * of handlers serves the whole page, so a row costs nothing until it is swiped.
 */
export function SwipeableItemRows({ children }: PropsWithChildren) {
  const redraw = useRedraw()
  /** By their name's element. One may still be sliding back when the next begins. */
  const [swipes] = useState(() => new Map<HTMLElement, RowSwipe>())
  const touched = useRef<HTMLElement>(undefined)
  const held = useRef<RowSwipe>(undefined)

  const gesture = useHorizontalSwipe({
    successDistance: SUCCESS_DISTANCE,
    onStart(swipe) {
      const name = touched.current!
      const item = getProjectReferenceFromElement(name).getItem()
      const earlier = swipes.get(name)
      held.current = undefined
      if (earlier?.showsActions) return earlier.reset()
      if (!item || earlier?.hasSucceeded || ioc.maybe("moving")?.happening) return
      held.current = earlier ?? new RowSwipe(name, item, swipe, redraw, () => swipes.delete(name))
      swipes.set(name, held.current)
      held.current.follow(swipe)
      redraw()
    },
    onMove: swipe => held.current?.follow(swipe),
    onSuccess: swipe => held.current?.succeed(swipe),
    onCancel: () => held.current?.reset(),
  })

  useEffect(() => {
    const closeOthers = ({ target }: Event) => {
      for (const [name, swipe] of swipes) if (swipe.showsActions && !name.contains(target as Node)) swipe.reset()
    }
    return listen(document, { touchstart: closeOthers }, { capture: true, passive: true })
  }, [swipes])

  // A touch that the system takes over, or that becomes a pinch, completes nothing.
  const abandon = () => {
    held.current?.reset()
    held.current = undefined
    gesture.onTouchCancel()
  }
  const begin = (event: TouchEvent) => {
    if (event.touches.length > 1) return abandon()
    held.current = undefined
    touched.current = nameToSwipe(event.target as Element)
    if (touched.current) gesture.onTouchStart(event)
  }

  return (
    <div
      onTouchStart={begin}
      onTouchMove={event => event.touches.length === 1 && gesture.onTouchMove(event)}
      onTouchEnd={gesture.onTouchEnd}
      onTouchCancel={abandon}
    >
      {children}
      {[...swipes].map(([name, { item, start, willSucceed, reset }]) =>
        createPortal(
          <SwipeActions item={item} name={name} swipeState={start} swipeWillSucceed={willSucceed} reset={reset} />,
          name,
          item.id,
        ),
      )}
    </div>
  )
}

/** In the text that is being edited a finger moves the caret, and in a board it scrolls the columns. */
function nameToSwipe(target: Element): HTMLElement | undefined {
  const row = getProject(target.closest(".name, .notes"))
  if (!row || row.matches(".mainTreeRoot, .boardColumn, .boardColumn *")) return undefined
  if (row.querySelector(":scope > :is(.name, .notes) > .content:focus")) return undefined
  return row.querySelector<HTMLElement>(":scope > .name") ?? undefined
}

const SPRING = { tension: 1900, friction: 90 }

/** One name, from when it begins to follow a finger until it is back in its place. */
class RowSwipe {
  willSucceed = false
  hasSucceeded = false
  showsActions = false
  private readonly spring = new Spring(0, SPRING, offset => this.step(offset))
  private goal: { offset: number; arrive(): void } | undefined

  constructor(
    private readonly name: HTMLElement,
    readonly item: Item,
    readonly start: Swipe,
    private readonly redraw: () => void,
    private readonly forget: () => void,
  ) {
    name.style.zIndex = "1"
  }

  follow({ distance }: Swipe): void {
    this.spring.stop()
    this.spring.jumpTo(distance, 0)
    this.show(distance)
    this.setWillSucceed(distance > SUCCESS_DISTANCE)
  }

  succeed({ direction, distance, velocity }: Swipe): void {
    this.hasSucceeded = true
    this.spring.jumpTo(distance, velocity)
    if (direction === SwipeDirection.left) {
      this.showsActions = true
      this.slideTo(-window.innerWidth, () => {
        guides.fireTrackerEvent("swipe")
        guides.fireTrackerEvent("swipe--left")
      })
      return
    }
    this.setWillSucceed(true)
    const complete = () => this.complete()
    this.slideTo(window.innerWidth, getAppState().showCompleted ? () => this.slideTo(0, complete) : complete)
  }

  readonly reset = (): void => {
    this.showsActions = this.hasSucceeded = false
    this.slideTo(0, () => this.end())
  }

  private complete() {
    guides.fireTrackerEvent("swipe")
    this.end()
    // The outline may have been loaded afresh meanwhile.
    const item = this.item.projectReference.getItem()
    if (!item) return
    hooks("mobile:item:swipe-right:success", item, () => {
      if (!item.isReadOnly()) void toggleComplete([item], false, true)
    })
    guides.fireTrackerEvent("swipe--right")
  }

  private end() {
    Object.assign(this.name.style, { transform: "", zIndex: "" })
    this.forget()
    this.redraw()
  }

  private setWillSucceed(willSucceed: boolean) {
    if (willSucceed === this.willSucceed) return
    this.willSucceed = willSucceed
    this.redraw()
  }

  private slideTo(offset: number, arrive: () => void) {
    this.goal = { offset, arrive }
    this.spring.setEndValue(offset)
  }

  private step(offset: number) {
    // A fling would carry it past the window's edge.
    this.show(Math.max(-window.innerWidth, Math.min(offset, window.innerWidth)))
    if (offset === this.goal?.offset) this.goal.arrive()
  }

  private show(offset: number) {
    this.name.style.transform = `translateX(${offset}px)`
  }
}
