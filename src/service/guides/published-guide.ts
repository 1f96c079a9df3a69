import type { Guide, GuideNode } from "../../doc/model/guide"

export interface PublishedGuide {
  /** The page lists those that start with "browser-" as templates, and those with "help-" as examples. */
  slug: string
  title: string
  description: string
  steps: Guide
}

/** A guide that adds one item with all below it to the page that is shown, as one step of undo, and zooms into it. */
export function guideThatAdds(top: GuideNode): Guide {
  const gid = "added"
  return [
    {
      slug: "add",
      triggers: [
        {
          triggerType: "stepInitialized",
          reactions: [
            {
              actionType: "injectContent",
              target: "CURRENT",
              transition: "instant",
              contentToInject: [{ ...top, gid }],
            },
            { actionType: "zoom", target: gid, instant: true },
            { actionType: "stop" },
          ],
        },
      ],
    },
  ]
}
