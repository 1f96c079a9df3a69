/** Which entry of a menu is selected, counted over those that can be chosen. */
export interface MenuSelection {
  /** -1: none */
  index: number
  /** The selection has left the list upwards. */
  hidden: boolean
  /** The keys drive the selection, not the pointer. */
  keyboardMode: boolean
}

interface Rules {
  cyclicNavigation?: boolean
  alwaysVisible?: boolean
}

/** The selection after a step up (-1) or down (+1) through `count` entries. */
export function moveSelection(from: MenuSelection, step: -1 | 1, count: number, rules: Rules): MenuSelection {
  if (from.index === -1) {
    const index = step === 1 ? Math.min(0, count - 1) : count - 1
    return { index, hidden: index === -1, keyboardMode: true }
  }
  const raw = rawIndex(from, step, count, rules)
  const index = rules.cyclicNavigation && raw >= count ? 0 : Math.min(count - 1, raw)
  return { index, hidden: raw === -1, keyboardMode: raw > -1 }
}

/** Whether a step comes so near to the end that more entries should be loaded. */
export function nearsEnd(from: MenuSelection, step: -1 | 1, count: number, rules: Rules): boolean {
  return from.index !== -1 && count - rawIndex(from, step, count, rules) < 5
}

/** Where a step leads before it is kept inside the list: -1 is above it, `count` below. */
function rawIndex({ index }: MenuSelection, step: -1 | 1, count: number, rules: Rules): number {
  if (index + step !== -1) return index + step
  if (rules.cyclicNavigation) return count - 1
  return rules.alwaysVisible ? 0 : -1
}
