import { cssClass } from "../../../org/kit/style/css-class"
import { getTheme } from "../../../org/kit/style/themes"
import { getAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { prefersStillness } from "../../screen/motion"
import { nameContent, type Row } from "../../screen/rows"
import type { Point } from "./drop-targets"
import { type DropPlace, LINE_THICKNESS } from "./find-drop-position"

/** What follows the pointer. */
export interface DragImage {
  readonly element: HTMLElement
  /** The distance is counted from where the drag began. */
  move(dx: number, dy: number): void
  /** Also gives the grabbed row its looks back. */
  remove(): void
}

const BULLET_SIZE = 18
const MOST_BULLETS = 5
/** In a layer of its own: moving it must not lay out or paint the page. */
const floating = { pointerEvents: "none", willChange: "transform" }

const px = (length: number) => `${length}px`
const translation = (x: number, y: number) => `translate3d(${x}px, ${y}px, 0)`
const theme = () => getTheme(getAppState().settings.theme)

/** A fading pile of bullets under the mouse: one for each dragged row, up to five. */
export function bulletStack(bullet: HTMLElement, items: Item[], pointer: Point, hidesBullet: boolean): DragImage {
  const element = document.createElement("div")
  element.className = "dragging"
  element.setAttribute("aria-hidden", "true")
  const [left, top] = [px(pointer.x - BULLET_SIZE / 2), px(pointer.y - BULLET_SIZE / 2)]
  Object.assign(element.style, floating, { position: "fixed", left, top, zIndex: 100 })
  const bullets = items
    .slice(0, MOST_BULLETS)
    .reduce((sum, item) => sum + (item.projectElement?.querySelectorAll(".bullet").length || 1), 0)
  for (let index = 0; index < Math.min(bullets, MOST_BULLETS); index++) {
    const copy = element.appendChild(bullet.cloneNode(true) as HTMLElement)
    copy.classList.add("dragging")
    const place = { position: "absolute", margin: 0, left: 0, top: px(10 * index), zIndex: MOST_BULLETS - index }
    Object.assign(copy.style, place, { opacity: 1 - index / MOST_BULLETS })
  }
  document.body.append(element)
  if (hidesBullet) bullet.style.visibility = "hidden"
  return {
    element,
    move: (dx, dy) => void (element.style.transform = translation(dx, dy)),
    remove() {
      element.remove()
      bullet.style.visibility = ""
    },
  }
}

/** A row that keeps its place among its siblings, by which the page finds rows, but takes no room. */
const FOLDED_AWAY =
  "visibility: hidden; overflow: hidden; flex-basis: 0; min-width: 0; height: 0; margin: 0; padding: 0; border: 0"

/** A copy of the row's name that follows a finger up and down, below it so that the finger doesn't hide it. */
export function nameCopy(row: Row, item: Item): DragImage {
  const name = row.querySelector<HTMLElement>(":scope > .name")!
  const element = name.cloneNode(true) as HTMLElement
  element.classList.add("draggableNameClone", nameCopyClass())
  element.classList.toggle("noHalo", item.children.length > 0)
  element.setAttribute("aria-hidden", "true")
  element.querySelector(".content")?.removeAttribute("contenteditable")
  const { top, left, width } = row.getBoundingClientRect()
  const { fontSize, lineHeight } = getComputedStyle(nameContent(row) ?? name)
  const place = { position: "fixed", top: px(top), left: px(left), width: px(width), zIndex: 1000 }
  Object.assign(element.style, floating, place, { fontSize, lineHeight })
  document.body.append(element)

  const { cssText } = row.style
  row.style.cssText += FOLDED_AWAY
  return {
    element,
    move: (_, dy) => void (element.style.transform = translation(-5, dy + 24)),
    remove() {
      element.remove()
      row.style.cssText = cssText
    },
  }
}

const nameCopyClass = () =>
  cssClass({
    "--name-left-overhang": "0px",
    boxSizing: "border-box",
    "&, & *": { userSelect: "none" },
    "&::before": {
      content: "''",
      position: "absolute",
      inset: "0 -4px -4px -5px",
      zIndex: -1,
      borderRadius: 5,
      backgroundColor: theme().projectHighlightDark,
    },
    "&.noHalo > .bullet.bullet": { backgroundColor: "transparent" },
  })

/** The line that shows where a drop would go. */
export class DropLine {
  private element: HTMLElement | undefined

  show({ top, left, width, height = LINE_THICKNESS }: DropPlace): void {
    if (!this.element) {
      this.element = document.body.appendChild(document.createElement("div"))
      this.element.className = "dropLine"
      const look = { position: "absolute", top: 0, left: 0, zIndex: 2, borderRadius: "2px", background: "#ccc" }
      Object.assign(this.element.style, floating, look)
    }
    // Beyond the edge, as in a column that is half in sight, it would make the page wider than the window.
    const visible = Math.max(0, Math.min(width, document.documentElement.clientWidth - left))
    Object.assign(this.element.style, { transform: translation(left, top), width: px(visible), height: px(height) })
  }

  remove(): void {
    this.element?.remove()
    this.element = undefined
  }
}

const SWING_TIME = 400

/** Shows where items went that a closed row now hides: a dot swings from where they were let go to that row's bullet. */
export function swingBullet(from: Point, row: Row): void {
  const to = row.querySelector(":scope > .name > .bullet")?.getBoundingClientRect()
  if (!to || prefersStillness()) return
  const { bulletColor, bulletHaloHovered } = theme()
  const dot = document.body.appendChild(document.createElement("div"))
  Object.assign(dot.style, floating, {
    position: "absolute",
    left: px(from.x + window.scrollX),
    top: px(from.y + window.scrollY),
    width: px(BULLET_SIZE),
    height: px(BULLET_SIZE),
    borderRadius: "14px",
    background: `radial-gradient(circle, ${bulletColor} 3px, ${bulletHaloHovered} 4px)`,
    transformOrigin: `${(to.right - from.x) / 2}px ${(to.bottom - from.y) / 2}px`,
  })
  dot.animate(
    { transform: ["rotate(0deg)", "rotate(-180deg)"] },
    { id: "animateMovedBulletUnderneathNewParent", duration: SWING_TIME, easing: "ease-out", fill: "forwards" },
  )
  setTimeout(() => dot.remove(), SWING_TIME)
}
