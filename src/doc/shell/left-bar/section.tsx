/*
 * Draws a heading that shows or hides its children, and keeps the fold in the app state instead of
 * in the component. The ids in `context` become one key. The selector reads the fold under that
 * key, and a click writes the opposite back, which redraws the section.
 */
import type { ComponentType, ReactNode } from "react"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import { useTheme } from "../../../org/kit/style/theme-context"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { getAppState, updateState } from "../../../org/state/store"
import { expandArrowIcon } from "../../ui/item/expand-button"
import type { FilesListProps } from "./files-list"
import { innerFocusRing, ROW_HEIGHT } from "./row"

/** The frame and the page tree that the left bar hands to each of its sections. */
export interface LeftBarSectionProps {
  Section: ComponentType<SectionProps>
  FilesList: ComponentType<FilesListProps>
}

export type LeftBarSectionKey = `${string}:left-bar-section`

declare module "../../../metal/keys" {
  interface SlotProps {
    [section: LeftBarSectionKey]: LeftBarSectionProps
  }
}

interface SectionProps {
  name: ReactNode
  /** Names the section where its being folded is kept. */
  context: string[]
  children?: ReactNode
}

/** A heading that folds away what stands under it. */
export function Section({ name, context, children }: SectionProps) {
  const theme = useTheme()
  const key = idPathKey(context)
  // A section without an entry counts as open, also while there is no state yet, so it starts
  // unfolded.
  const isExpanded = useAppStateSelector(state => state?.leftBarSectionExpansions[key] ?? true)
  // The map is copied before the one key changes, since a bare `{ [key]: … }` would drop the folds
  // of the other sections.
  const toggle = () =>
    updateState({ leftBarSectionExpansions: { ...getAppState().leftBarSectionExpansions, [key]: !isExpanded } })
  return (
    <section style={{ paddingBottom: isExpanded ? 40 : 16 }}>
      <button
        type="button"
        className={headingClass}
        style={{ color: theme.gray3 }}
        aria-expanded={isExpanded}
        onMouseDown={keepFocus}
        onClick={toggle}
      >
        <span className={isExpanded ? "expanded" : undefined}>{expandArrowIcon}</span>
        {name}
      </button>
      {isExpanded && children}
    </section>
  )
}

/**
 * An open section's arrow is invisible until hover or keyboard focus; a folded one shows it
 * faintly, as a hint.
 */
const headingClass = cssClass({
  all: "unset",
  display: "flex",
  alignItems: "center",
  boxSizing: "border-box",
  width: "100%",
  height: ROW_HEIGHT,
  paddingLeft: 4,
  fontSize: SYSTEM_FONT.uiFontSize,
  fontWeight: "bold",
  textTransform: "uppercase",
  cursor: "pointer",
  ...innerFocusRing,
  "> span:first-child": { display: "flex", opacity: 0.25 },
  "> span.expanded": { opacity: 0 },
  "&:hover > span:first-child, &:focus-visible > span:first-child": { opacity: 1 },
})

/** One text for a path of ids. */
function idPathKey(ids: string[]): string {
  // `["a", "b"]` becomes `a__b__`, and an empty path the empty text.
  return ids.map(id => `${id}__`).join("")
}
