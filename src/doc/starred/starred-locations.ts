import { reactor } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { account } from "../../org/ports/account"
import { useAppStateSelector } from "../../org/state/react-bindings"
import { getAppState } from "../../org/state/store"
import { Location } from "../commands/location/location"
import { getProjectTreeByRootProjectId, resolveTruncatedVirtualProjectId } from "../lookups/find-items"
import { getMainProjectTree, ROOT_PROJECTID } from "../lookups/open-trees"

declare module "../../metal/keys" {
  interface ReactorEvents {
    "ItemOperation/starred": { location: Location; value: boolean }
  }
}

/** A starred page as the setting `saved_views_json` lists it. */
interface SavedView {
  /** A `projectid` of null stands for the tree's root. */
  zoomedProject: { projectid: string | null; auxiliaryRootProjectId?: string | null }
  searchQuery?: string | null
}

let isStarringOn = false

/** The stars belong to the user's own document: on a page that shows somebody's share there are none. */
export function initStarredLocations(): void {
  isStarringOn = !getMainProjectTree().isShared()
}

/** The starred pages that can be shown now, by their names. */
export function getValidSavedLocations(json: string | undefined): Location[] {
  if (!isStarringOn) return []
  return readLocations(json)
    .filter(isViewable)
    .map(location => ({ location, name: location.getNameText() }))
    .sort((a, b) => a.name.localeCompare(b.name))
    .map(({ location }) => location)
}

/** The user's starred pages that can be shown now, the last viewed first. */
export function getStarredLocations(): Location[] {
  const { settings, lastViewedTimestamps } = getAppState()
  return getValidSavedLocations(settings.saved_views_json).sort((a, b) =>
    compareByUsageCount(lastViewedTimestamps, a, b),
  )
}

function compareByUsageCount(usage: Record<string, number>, a: Location, b: Location): number {
  return (usage[b.uniqueId] ?? 0) - (usage[a.uniqueId] ?? 0) || (a.uniqueId < b.uniqueId ? -1 : 1)
}

export function containsLocation(list: readonly Location[], location: Location): boolean {
  const { uniqueId } = location
  return list.some(other => other.uniqueId === uniqueId)
}

/** Asked whenever the page is drawn, so it neither sorts nor looks up the other stars' items. */
export function isLocationStarred(location: Location): boolean {
  if (!isStarringOn) return false
  return containsLocation(readLocations(getAppState().settings.saved_views_json), location) && isViewable(location)
}

export function isCurrentLocationStarred(): boolean {
  return Location.current !== null && isLocationStarred(Location.current)
}

export function useIsCurrentLocationStarred(): boolean {
  return useAppStateSelector(isCurrentLocationStarred)
}

export function toggleStarLocation(location: Location): void {
  if (!isStarringOn) return
  const starred = getValidSavedLocations(getAppState().settings.saved_views_json)
  const value = !containsLocation(starred, location)
  const list = value ? [...starred, location] : without(starred, [location])
  reactor.fire("ItemOperation", "starred", { location, value })
  if (!list.length) reportLog("Saving empty starred locations list!")
  account.changeSettings({ saved_views_json: JSON.stringify(list.map(toSavedView)) })
}

export function toggleCurrentLocationStarred(): void {
  if (Location.current) toggleStarLocation(Location.current)
}

/**
 * What the service is told in place of the whole list. It names only pages that can be shown, so the service keeps a
 * star whose item is deleted or in a list that isn't open.
 */
export function getStarredLocationsDelta(oldJson: string | undefined, newJson: string | undefined): string {
  const before = getValidSavedLocations(oldJson)
  const after = getValidSavedLocations(newJson)
  const records = (list: Location[]) => (list.length ? list.map(toSavedView) : undefined)
  return JSON.stringify({ added: records(without(after, before)), removed: records(without(before, after)) })
}

const without = (list: Location[], others: Location[]) => list.filter(each => !containsLocation(others, each))

function isViewable({ projectTreeRootProjectId, zoomedProjectId }: Location): boolean {
  const tree = getProjectTreeByRootProjectId(projectTreeRootProjectId)
  if (!tree) return false
  if (tree.getItemById(zoomedProjectId)) return true
  // An item inside a mirror exists only once somebody has asked for it.
  const id = resolveTruncatedVirtualProjectId(zoomedProjectId)
  return id !== null && tree.getItemById(id) !== undefined
}

function toSavedView(location: Location): SavedView {
  return {
    zoomedProject: {
      projectid: location.zoomedProjectId,
      auxiliaryRootProjectId: location.projectTreeRootProjectId || undefined,
    },
    searchQuery: location.getSearchString(),
  }
}

let parsed: { json: string | undefined; views: SavedView[] } = { json: undefined, views: [] }

function readLocations(json: string | undefined): Location[] {
  if (parsed.json !== json) parsed = { json, views: parseSavedViews(json) }
  return parsed.views.map(
    ({ zoomedProject: { projectid, auxiliaryRootProjectId }, searchQuery }) =>
      new Location(projectid ?? ROOT_PROJECTID, searchQuery || null, auxiliaryRootProjectId || null),
  )
}

function parseSavedViews(json = "[]"): SavedView[] {
  try {
    const list: unknown = JSON.parse(json)
    return Array.isArray(list) ? list.filter(isSavedView) : []
  } catch {
    return []
  }
}

function isSavedView(view: Partial<SavedView> | null): view is SavedView {
  if (view?.zoomedProject?.projectid === undefined) return false
  const { projectid, auxiliaryRootProjectId } = view.zoomedProject
  return [projectid, auxiliaryRootProjectId, view.searchQuery].every(text => text == null || typeof text === "string")
}
