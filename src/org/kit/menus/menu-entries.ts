import { Children, cloneElement, Fragment, isValidElement, type ReactElement, type ReactNode } from "react"
import type { MenuItemProps } from "./menu-item"

export type MenuEntry = ReactElement<MenuItemProps>

/** A component whose type carries the marker `componentType` takes part in the navigation of menus and sheets. */
export function isMenuEntry(child: ReactNode): child is MenuEntry {
  return isValidElement(child) && (child.type as { componentType?: unknown })?.componentType === "menuItem"
}

/** The children in order. A fragment only groups its own, so they count as if they stood there themselves. */
export function flatChildren(children: ReactNode, prefix = ""): ReactNode[] {
  return Children.toArray(children).flatMap(child => {
    if (!isValidElement(child)) return child
    const key = `${prefix}${child.key}`
    if (child.type === Fragment) return flatChildren((child.props as { children?: ReactNode }).children, `${key}/`)
    return prefix ? cloneElement(child, { key }) : child
  })
}

/**
 * Whether two lists show the same. Pages are drawn again all the time, with new functions and elements that look as
 * before: the user's selection must survive that.
 */
export function showTheSame(a: unknown, b: unknown): boolean {
  if (Object.is(a, b) || (typeof a === "function" && typeof b === "function")) return true
  if (Array.isArray(a) && Array.isArray(b)) return a.length === b.length && a.every((one, n) => showTheSame(one, b[n]))
  if (!isValidElement(a) || !isValidElement(b) || a.type !== b.type || a.key !== b.key) return false
  const [first, second] = [a.props as Record<string, unknown>, b.props as Record<string, unknown>]
  const names = Object.keys(first)
  return names.length === Object.keys(second).length && names.every(name => showTheSame(first[name], second[name]))
}
