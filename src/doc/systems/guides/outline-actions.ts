import {
  blurFocusedContent,
  focusFirstChildOfSelected,
  getCurrentlyFocusedContentOrInput,
} from "../../../editor/content"
import { reportLog } from "../../../org/errors/report"
import { platformFlags } from "../../../org/platform/flags"
import { isWriting } from "../../../org/platform/user-acts"
import { GUIDE_ITEM_REFERENCES } from "../../../org/ports/guides"
import { shell } from "../../../org/ports/shell"
import { view } from "../../../org/ports/view"
import type { Reference } from "../../classes/reference"
import { clickExpandButton } from "../../commands/expansion"
import { Location, navigate } from "../../commands/location"
import { isPageCovered } from "../../commands/selection"
import { zoomTo } from "../../commands/zoom"
import { getCurrentItem } from "../../lookups/current-item"
import { getMainProjectTree } from "../../lookups/open-trees"
import type { GuideActions } from "../../model/guide"
import { toggleStarLocation } from "../../starred/starred-locations"
import { changeOutline } from "../../undo/change-outline"
import { holdLetters } from "./user-typing"

/** In milliseconds: the time that the eye needs to follow from one thing that a guide does to the next. */
export const BEAT = 500
const BLINK = 200

export const sleep = (time: number) => new Promise<void>(resolve => setTimeout(resolve, time))

/** A guide id that names nothing means the zoomed item. A step of the path that leads nowhere is left out. */
export function resolveGuideTarget(target?: string, relativeTarget: number[] = []): Reference | undefined {
  let reference = namedBy(target) ?? getCurrentItem()?.projectReference
  for (const step of relativeTarget) {
    const next = step < 0 ? ancestorOf(reference, -step) : reference?.getChildren()[step]
    if (next) reference = next
    else reportLog(`[handleZoomAction] ${step < 0 ? "ancestor" : "child"} does not exist`)
  }
  return reference
}

/** Left out when the user is typing, or has gone elsewhere while the bullet blinked. */
export async function zoomToGuideTarget(action: GuideActions["zoom"], unasked = false): Promise<void> {
  const { delay = BEAT, instant, blur } = action
  const target = resolveGuideTarget(action.target, action.relativeTarget)
  const current = getCurrentItem()?.projectReference
  if (!target?.isValid() || !current || current.equals(target) || isWriting()) return
  const [row] = rowsOf(target)
  const isElsewhere = !row && !current.isDescendantOf(target)
  // Whoever has opened a page of his own meanwhile didn't ask to be taken away.
  if (isElsewhere && unasked) return
  if (instant || isElsewhere) return navigate(target)

  const place = Location.current
  const wasCovered = isPageCovered()
  const grey = { backgroundColor: "#ccc", easing: "step-end" }
  row?.querySelector(".bullet")?.animate([grey, { easing: "step-end" }, grey, grey], 3 * BLINK)
  let zooming: Promise<void> | undefined
  while (!zooming) {
    const unlessActed = view.beforeWait()
    await sleep(delay)
    if (isWriting() || Location.current !== place) return
    // If the user has acted meanwhile, the wait begins anew. Zooming would also close a menu that he has opened since.
    if (wasCovered || !isPageCovered()) unlessActed(() => (zooming = zoomAndFocus(target, blur)))
  }
  await zooming
}

async function zoomAndFocus(target: Reference, blurs = false) {
  const releaseLetters = getCurrentlyFocusedContentOrInput() && holdLetters()
  const unlessActed = view.beforeWait()
  try {
    await zoomTo(target, "last_selected")
    if (blurs) void sleep(60).then(() => unlessActed(blurFocusedContent))
    else if (!getCurrentlyFocusedContentOrInput() && !platformFlags.mobileLayout) {
      unlessActed(focusFirstChildOfSelected, true)
    }
  } finally {
    // Typed letters are held until the guide's next action has begun, which may have a better place for the caret.
    if (releaseLetters) setTimeout(releaseLetters)
  }
}

/** Opens a closed row and closes an open one, as a click on its arrow would. */
export async function toggleGuideTarget(target?: string, relativeTarget?: number[]): Promise<void> {
  const reference = resolveGuideTarget(target, relativeTarget)
  if (!reference || rowsOf(reference).length !== 1) return
  await sleep(BEAT)
  const [row] = rowsOf(reference)
  if (row) await clickExpandButton(row, false, isWriting(), true)
  await sleep(BEAT)
}

export function setRootMetadata({ metadata }: GuideActions["rootMetadata"]): void {
  const root = getMainProjectTree().getRootProject()
  changeOutline(() => root.setMetadata(draft => void Object.assign(draft, metadata)))
}

/** A place that has a star already loses it. */
export function starGuideLocation({ target, search }: GuideActions["starLocation"]): void {
  const reference = resolveGuideTarget(target)
  if (reference?.isValid()) toggleStarLocation(Location.of(reference, search))
}

export function rowsOf(reference: Reference): HTMLElement[] {
  shell.drawNow()
  return reference.getMatchingDomProject()
}

function namedBy(target: string | undefined): Reference | undefined {
  if (target === "ROOT") return getMainProjectTree().getRootProject().projectReference
  if (target === "CURRENT") return Location.current?.toProjectReference() ?? undefined
  return target ? GUIDE_ITEM_REFERENCES.get(target) : undefined
}

function ancestorOf(reference: Reference | undefined, levels: number): Reference | undefined {
  let ancestor = reference
  for (let level = 0; ancestor && level < levels; level++) ancestor = ancestor.getParent() ?? undefined
  return ancestor
}
