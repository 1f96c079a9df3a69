/*
 * Plugs starred pages into the app and draws their section in the left bar. Registration ties the
 * stars to the start of a page, offers two functions to the rest of the app under keys, declares
 * how the setting is saved, and decorates the left bar's slot. The section reads its list from the
 * setting in the app state. Its star button goes through toggleStarLocation, which changes that
 * setting, and the section is then drawn from the new value.
 */
import type { MouseEvent } from "react"
import type { Provider } from "../../metal/app"
import { uiDecorators } from "../../metal/registries"
import { Icon } from "../../org/kit/icons/icon"
import { bareButton } from "../../org/kit/style/bare-button"
import { COLOR_YELLOW, COLOR_YELLOW_DARK } from "../../org/kit/style/colors"
import { cssClass } from "../../org/kit/style/css-class"
import { fingerRoom } from "../../org/kit/style/finger-room"
import { useTheme } from "../../org/kit/style/theme-context"
import { platformFlags } from "../../org/platform/flags"
import { ignoreSecondClick } from "../../org/platform/ignore-second-click"
import { pageStart } from "../../org/ports/page"
import { useAppStateSelector } from "../../org/state/react-bindings"
import { addItemToTopOfSelected } from "../commands/items"
import type { Location } from "../commands/location"
import { SettingsOptions } from "../settings/settings-options"
import type { LeftBarSectionProps } from "../shell/left-bar/section"
import {
  getStarredLocationsDelta,
  getValidSavedLocations,
  initStarredLocations,
  isLocationStarred,
  toggleCurrentLocationStarred,
  toggleStarLocation,
} from "./starred-locations"

/** Starred pages: their key, and their section in the left bar. */
const starredProvider: Provider = {
  name: "doc/starred",

  register(app) {
    // Until initStarredLocations has run, starring is off and the lists come out empty.
    pageStart.bind({ initStarredLocations })
    // Both resolvers hand out the function itself, uncalled.
    app.resolver("starred:contains", () => isLocationStarred)
    app.resolver("starred:toggle-current", () => toggleCurrentLocationStarred)
    new SettingsOptions().add({
      saved_views_json: {
        isFlag: false,
        saveToServer: true,
        serverTakesPrecedence: true,
        // Swaps key and value on the way to the server: with b starred before and a after, the
        // delta carries a as added and b as removed. An undefined value before counts as an empty
        // list.
        encode: (before, after) => [
          "saved_views_json_delta",
          getStarredLocationsDelta(before as string | undefined, after as string),
        ],
      },
    })
    uiDecorators.decorate("starred:left-bar-section", props => <StarredSection {...props} />)
  },
}

export default starredProvider

const context = ["leftbar", "starred"]

function StarredSection({ Section, FilesList }: LeftBarSectionProps) {
  const starred = getValidSavedLocations(useAppStateSelector(state => state?.settings.saved_views_json))
  // With no star left the heading goes too.
  if (!starred.length) return null
  // The list comes sorted by name, which the pages below keep; searches are sorted again by their
  // text. Stars on b, on a with ?z and on c with ?y give c?y, a?z, b.
  const searches = starred
    .filter(location => location.hasSearch())
    .sort((a, b) => a.getSearchString().localeCompare(b.getSearchString()))
  const pages = starred.filter(location => !location.hasSearch())
  return (
    <Section name="Starred" context={context}>
      <FilesList
        locations={[...searches, ...pages]}
        context={context}
        disableRootMoves
        RightHoverContent={StarredRowActions}
      />
    </Section>
  )
}

const button = { ...bareButton, cursor: "pointer" }

function StarredRowActions({ location, depth }: { location: Location; depth: number }) {
  const theme = useTheme()
  const { mobileLayout } = platformFlags
  const unstar = (event: MouseEvent) => {
    // Otherwise the row would take the click as well, and go to the page.
    event.stopPropagation()
    // The next page's star comes under the pointer.
    ignoreSecondClick()
    // The button is drawn just for starred rows, so here the toggle removes.
    toggleStarLocation(location)
  }
  const add = () => {
    // Navigation comes first, because the command takes no location and works on what is selected
    // by then.
    location.navigate()
    addItemToTopOfSelected()
  }
  // The star is for the rows at depth 0, not for what is listed beneath them, and the mobile
  // layout goes without it. A search gets no plus.
  return (
    <div className={cssClass({ display: "flex", alignItems: "center", gap: 4 })}>
      {depth === 0 && !mobileLayout && isLocationStarred(location) && (
        <button
          type="button"
          aria-label="Remove star"
          className={cssClass({ ...button, color: COLOR_YELLOW_DARK, "&:hover": { color: COLOR_YELLOW } })}
          onClick={unstar}
        >
          <Icon icon="star" pack="fas" />
        </button>
      )}
      {!location.hasSearch() && (
        <button
          type="button"
          aria-label="Add an item"
          className={cssClass({
            ...button,
            position: "relative",
            padding: 4,
            borderRadius: 4,
            background: mobileLayout ? theme.gray7 : theme.gray8,
            fontSize: 16,
            ...fingerRoom,
          })}
          onClick={add}
        >
          <Icon icon="plus" style={{ opacity: 0.75 }} />
        </button>
      )}
    </div>
  )
}
