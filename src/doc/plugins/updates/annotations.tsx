import { Fragment, type ReactNode } from "react"
import { hooks } from "../../../metal/registries"
import { Icon, type IconName } from "../../../org/kit/icons/icon"
import { HoverTooltip } from "../../../org/kit/primitives/hover-tooltip"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import { useTheme } from "../../../org/kit/style/theme-context"
import { units } from "../../../org/kit/style/units"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { getUserId } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { type Annotation, type AnnotationAction, featureTime, getUserNames } from "../../collaboration"
import { RelativeTime } from "../../collaboration/relative-time"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { ROOT_PROJECTID } from "../../lookups/open-trees"
import { Breadcrumbs } from "../../ui/breadcrumbs"
import { activeCounter, latestOf } from "./counters"

interface Look {
  icon: IconName
  nameClass: string
  badge: { default: string; dark: string }
  tint: { default: string; dark: string; hacker: string }
}

const greenTint = { default: "#BCF0DA", dark: "#2E6046", hacker: "#1A573A" }

/** A name takes the tint of the first of these actions that it has. */
const looks: Record<AnnotationAction, Look> = {
  mentioned: {
    icon: "comment-alt",
    nameClass: "annotationMentioned",
    badge: { default: "#38BDF8", dark: "#007AB8" },
    tint: greenTint,
  },
  added: {
    icon: "plus",
    nameClass: "annotationAdded",
    badge: { default: "#31C48D", dark: "#057A55" },
    tint: greenTint,
  },
  moved: {
    icon: "exchange-alt",
    nameClass: "annotationMoved",
    badge: { default: "#AC94FA", dark: "#7E3AF2" },
    tint: { default: "#DCD7FE", dark: "#584080", hacker: "#441F6A" },
  },
  completed: {
    icon: "check",
    nameClass: "annotationCompleted",
    badge: { default: "#97A6BA", dark: "#64748B" },
    tint: { default: "#E2E8F0", dark: "#475569", hacker: "#4B5155" },
  },
  edited: {
    icon: "pen",
    nameClass: "annotationEdited",
    badge: { default: "#E3A008", dark: "#9F580A" },
    tint: { default: "#FEF6BC", dark: "#534B2F", hacker: "#4F3E04" },
  },
}

export function annotationNameClasses(item: Item): string[] {
  const annotations = activeCounter(item).availableAnnotations()
  const [, look] = Object.entries(looks).find(([action]) => annotations.some(each => each.action === action)) ?? []
  return [...(item.searchResult.matches ? ["with-updates"] : []), ...(look ? [look.nameClass] : [])]
}

export function installNameTints(themeName: string | undefined): void {
  for (const { nameClass, tint } of Object.values(looks)) {
    putGlobalStyle(
      `.project.metaMatches:not(.addedToSelection) > .name.with-updates.${nameClass} .innerContentContainer`,
      {
        backgroundColor: themeName === "dark" || themeName === "hacker" ? tint[themeName] : tint.default,
      },
    )
  }
}

/** The line above a name that says who did what. A run of rows with the same changes shows it once. */
export function AnnotationRow({ item }: { item: Item }) {
  const theme = useTheme()
  const isDark = useAppStateSelector(state => state?.settings.theme === "dark")
  // Selected from the state: when the row above leaves, this one may need the line without having changed itself.
  const signatureAbove = useAppStateSelector(() => signatureOf(shownAnnotations(item.previousVisibleItem)))
  const annotations = shownAnnotations(item)
  if (!annotations.length || signatureOf(annotations) === signatureAbove) return null

  return (
    <div className={rowClass} style={{ color: theme.gray3 }}>
      {[...new Set(annotations.map(({ action }) => action))].map(action => (
        <span
          key={action}
          className={badgeClass}
          style={{ background: looks[action].badge[isDark ? "dark" : "default"] }}
        >
          <Icon icon={looks[action].icon} pack={action === "mentioned" ? "fas" : "far"} />
        </span>
      ))}
      <span className={textClass}>
        {groupAnnotationTexts(annotations)}
        {"\u00a0•\u00a0"}
        <RelativeTime date={featureTime.toDate(latestOf(annotations.map(({ change }) => change)))} />
      </span>
    </div>
  )
}

function shownAnnotations(item: Item | null | undefined): readonly Annotation[] {
  if (!item?.searchResult.matches) return []
  const available = activeCounter(item).availableAnnotations()
  // A mention of the user is a change of two kinds.
  const annotations = available.filter(
    (annotation, place) => available.findIndex(other => signatureOf([other]) === signatureOf([annotation])) === place,
  )
  return hooks("updates:display-annotations", { annotations, item }, value => value).annotations
}

const signatureOf = (annotations: readonly Annotation[]) =>
  annotations.map(({ action, change }) => `${action} ${change.by()} ${change.additionalData.id ?? ""}`).join()

/** "Ann added, moved, Bob mentioned you": by author, and then every mention by itself. */
function groupAnnotationTexts(annotations: readonly Annotation[]): ReactNode {
  const byAuthor = new Map<string, Annotation[]>()
  const mentions: Annotation[][] = []
  for (const annotation of annotations) {
    const author = resolveName(annotation.change.by())
    if (annotation.action === "mentioned") mentions.push([annotation])
    else byAuthor.set(author, [...(byAuthor.get(author) ?? []), annotation])
  }
  return withCommas(
    [...byAuthor.values(), ...mentions].map(group => (
      <>
        {resolveName(group[0]!.change.by())}
        {"\u00a0"}
        {withCommas(group.map(actionText))}
      </>
    )),
  )
}

const withCommas = (parts: ReactNode[]) =>
  parts.map((part, place) => (
    <Fragment key={place}>
      {place > 0 && ", "}
      {part}
    </Fragment>
  ))

function resolveName(userId: number | string | undefined): string {
  return Number(userId) === getUserId() ? "you" : getUserNames().get(String(userId)) || "anonymous"
}

function actionText({ action, change }: Annotation): ReactNode {
  if (action === "mentioned") return `mentioned ${resolveName(change.additionalData.id)}`
  const from = action === "moved" ? change.item.metadata.changes?.mv?.from : undefined
  // The root's id means the root of the mover's outline, not of the user's.
  const parent = typeof from === "string" && from !== ROOT_PROJECTID && findItemByProjectIdGlobally(from)
  return parent ? <MovedLink from={parent.toViewable()} /> : action
}

function MovedLink({ from }: { from: Item }) {
  const theme = useTheme()
  const origin = (
    <>
      From:
      <Breadcrumbs
        currentItem={from}
        showHome={from.parent?.isMainDocumentRoot ?? false}
        homeText="Home"
        threeDotPosition="left"
        maxWidth={375}
        style={{ lineHeight: "28px" }}
      />
    </>
  )
  return (
    <HoverTooltip
      interactive
      content={origin}
      delay={[300, 300]}
      placement="bottom-start"
      style={{
        display: "flex",
        alignItems: "center",
        width: 375,
        maxWidth: 375,
        color: theme.gray3,
        background: theme.background,
        border: `1px solid ${theme.menuBorder}`,
      }}
    >
      <span tabIndex={0} style={{ textDecoration: "underline", cursor: "default" }}>
        moved
      </span>
    </HoverTooltip>
  )
}

export const lineAboveName = {
  position: "relative",
  display: "flex",
  alignItems: "center",
  padding: `${units(1)}px 0 0 ${units(3)}px`,
  fontFamily: SYSTEM_FONT.fontFamily,
  fontSize: SYSTEM_FONT.uiFontSize,
} as const

const rowClass = cssClass({ ...lineAboveName, gap: 2, lineHeight: "18px" }, "annotations")

const badgeClass = cssClass({
  display: "flex",
  flex: "none",
  alignItems: "center",
  justifyContent: "center",
  width: 16,
  height: 16,
  borderRadius: "50%",
  color: "#fff",
  fontSize: 10,
})

const textClass = cssClass({ marginLeft: 4, overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" })
