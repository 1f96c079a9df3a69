import type { Guide, GuideAction, GuideNode } from "../../doc/model/guide"

export interface PublishedGuide {
  /** The page lists those that start with "browser-" as templates, and those with "help-" as examples. */
  slug: string
  title: string
  description: string
  steps: Guide
}

/** A guide that adds one item with all below it, as one step of undo, and zooms into it. */
export function guideThatAdds(
  top: GuideNode,
  slug: string,
  description: string,
  target: "CURRENT" | "ROOT",
): PublishedGuide {
  const gid = "added"
  const reactions: GuideAction[] = [
    { actionType: "injectContent", target, transition: "instant", contentToInject: [{ ...top, gid }] },
    { actionType: "zoom", target: gid, instant: true },
    { actionType: "stop" },
  ]
  const steps = [{ slug: "add", triggers: [{ triggerType: "stepInitialized", reactions }] }]
  return { slug, title: top.nm, description, steps }
}

/** An item, or only its name. */
export type Child = GuideNode | string

const node = (child: Child): GuideNode => (typeof child === "string" ? { nm: child } : child)
export const item = (nm: string, ...children: Child[]): GuideNode => ({ nm, ch: children.map(node) })
export const as = (layoutMode: string, child: Child): GuideNode => ({ ...node(child), metadata: { layoutMode } })
export const noted = (no: string, child: Child): GuideNode => ({ ...node(child), no })
export const todos = (...children: Child[]) => children.map(child => as("todo", child))
export const section = (name: string, ...children: Child[]) => as("h2", item(name, ...children))
