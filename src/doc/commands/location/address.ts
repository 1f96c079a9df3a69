/*
 * Turns an address hash into a Location. Without a name it gives the main root and keeps the
 * search; a full id is used as it stands, and a truncated one is resolved first.
 */
import { parseHash } from "../../../org/util/parse-hash"
import { isTruncatedProjectId, truncateProjectId } from "../../model/project-ids"
import { isVirtualProjectId } from "../../model/virtual-ids"
import {
  findProjectIdByTruncatedProjectIdGlobally,
  ROOT_PROJECTID,
  resolveTruncatedVirtualProjectId,
} from "../../trees/lookups"
import { Location } from "./location"

/** The place that the part of an address after "#" names. `known` is false when its item is nowhere to be found. */
export function readHash(hash: string): { location: Location; known: boolean } {
  const { pathNames, parameters } = parseHash(hash)
  // An empty search becomes null, which Location treats as none.
  const query = parameters.q || null
  const [name] = pathNames
  if (!name) return { location: new Location(ROOT_PROJECTID, query), known: true }

  const id = isVirtualProjectId(name) ? truncateProjectId(name) : name
  if (!isTruncatedProjectId(id)) return { location: new Location(id, query), known: true }

  // The virtual lookup is tried only when the first finds nothing. If both fail, the search is
  // dropped along with the id.
  const fullId = findProjectIdByTruncatedProjectIdGlobally(id) ?? resolveTruncatedVirtualProjectId(id)
  return fullId
    ? { location: new Location(fullId, query), known: true }
    : { location: new Location(ROOT_PROJECTID), known: false }
}
