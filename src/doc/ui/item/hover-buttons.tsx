/*
 * Draws the strip of buttons beside an item's name and marks the item's row for as long as the
 * strip is mounted. `drawHoverButtons` starts from an empty list, and `drawStrip` turns what the
 * list then holds into elements, which the configuration sorts and filters by key. `Strip` puts
 * them in the page and sets the class on the row around it.
 */
import { type PropsWithChildren, useLayoutEffect, useRef } from "react"
import type { SlotProps } from "../../../metal/keys"
import { appConfig, uiDecorators } from "../../../metal/registries"
import { drawApart } from "../../../org/errors/draw-pieces"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { HoverTooltip } from "../../../org/kit/primitives/hover-tooltip"
import type { Item } from "../../classes/item"
import { getProject } from "../../screen/rows"
import { highlightRow } from "./row-classes"

/** The buttons that features show beside a name under the pointer, in the configured order. */
export const drawHoverButtons = (item: Item) => uiDecorators("item:name:hoverButtons", drawStrip, { item, buttons: [] })

interface ButtonProps {
  /** Also the tooltip. */
  label: string
  className?: string
  onClick(): void
}

/** One of them, around its icon. */
export function HoverButton({ label, className = "", onClick, children }: PropsWithChildren<ButtonProps>) {
  return (
    <HoverTooltip content={label}>
      <button
        type="button"
        className={`commentHoverButton hoverButton ${className}`}
        aria-label={label}
        onMouseDown={keepFocus}
        onClick={onClick}
      >
        {children}
      </button>
    </HoverTooltip>
  )
}

function drawStrip({ buttons }: SlotProps["item:name:hoverButtons"]) {
  // Without buttons no `Strip` mounts, so the row doesn't get its class either.
  if (!buttons.length) return null
  return drawApart(() => {
    const elements = buttons.map(button => button())
    const keys = appConfig("item:name:hoverButtons") ?? []
    // The configuration also chooses: with keys a, b and elements b, c only b is shown. Of two
    // elements with the same key the first wins.
    return <Strip>{keys.flatMap(key => elements.find(element => element.key === key) ?? [])}</Strip>
  })
}

function Strip({ children }: { children: React.ReactElement[] }) {
  const strip = useRef<HTMLDivElement>(null)
  // Runs after each render and before the browser paints, so the strip and the row's class show up
  // in the same frame.
  useLayoutEffect(() => {
    const row = getProject(strip.current)
    row?.classList.add("has-name-hover-buttons")
    // Takes the class from the row that was given it, wherever the strip stands by then.
    return () => row?.classList.remove("has-name-hover-buttons")
  })
  return (
    <div ref={strip} className="nameHoverButtons" onMouseEnter={highlightRow(true)} onMouseLeave={highlightRow(false)}>
      {children}
    </div>
  )
}
