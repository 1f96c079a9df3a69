import type { PropsWithChildren } from "react"
import { ShowHideTransition } from "../primitives/show-hide-transition"
import { MenuList, type MenuListProps } from "./menu-list"

export type MenuProps = Omit<MenuListProps, "loadMore" | "rounded" | "alwaysVisible" | "onHiddenChange" | "ref">

/** A menu list that unfolds while expanded and leaves the page once folded. */
export function Menu({ expanded = false, children, ...props }: PropsWithChildren<MenuProps>) {
  return (
    <ShowHideTransition visible={expanded}>
      {shown => (
        <MenuList {...props} expanded={shown}>
          {children}
        </MenuList>
      )}
    </ShowHideTransition>
  )
}
