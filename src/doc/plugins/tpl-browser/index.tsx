/*
 * Connects the template browser with the rest of the app. The resolver "tpl-browser" hands out the
 * store of published templates, the function that opens the dialog, and two buttons. A menu entry
 * opens the dialog as well, and three decorators put the gallery and the buttons in place of, or
 * next to, the usual parts when the configuration asks for them. At start an onboarding experiment
 * can switch on the two buttons, but not the gallery.
 */
import { keepWriting } from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import { appConfig, hooks, ioc, uiDecorators } from "../../../metal/registries"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { Icon } from "../../../org/kit/icons/icon"
import { HoverTooltip } from "../../../org/kit/primitives/hover-tooltip"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { isLinkPage } from "../../../org/platform/page-globals"
import { LeftBarMode } from "../../../org/state/app-state"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { updateState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { isFeatureOn } from "../../features/feature"
import { getCurrentItem } from "../../lookups/current-item"
import { expandAndAddChild } from "../../ui/item/add-child-button"
import { TemplateGalleryStore } from "./gallery-store"
import { showTemplateBrowser, TemplateGallery } from "./template-lists"

/**
 * Adds the store to the type declared there, which is how the lists can read
 * ioc("tpl-browser").data with its type.
 */
declare module "../../systems/guides/experiments" {
  interface TemplateBrowser {
    data: TemplateGalleryStore
  }
}

declare module "../../../metal/keys" {
  interface Configuration {
    /** Further ways to the templates, which onboarding switches on. */
    "tpl-browser": { gallery?: boolean; "add-child-btn"?: boolean; "left-bar-add-btn"?: boolean }
  }
}

/** Offers the templates that the service publishes. */
const templateBrowserProvider: Provider = {
  name: "doc/plugins/tpl-browser",

  register(app) {
    app.resolver("tpl-browser", () => ({
      data: new TemplateGalleryStore(),
      showTemplateBrowser,
      NewFromTemplateButton,
      UseTemplateAddChildButton,
    }))
    app.resolver("more-menu.use-template", () => ({
      icon: "plus",
      label: "Use template",
      // A getter, so the answer is worked out when the menu reads it and not when the entry is
      // made: the current item and the feature can change in between. Without a current item the
      // last test gives undefined, which doesn't hide the entry.
      get hidden() {
        return !isFeatureOn("templates") || isLinkPage() || getCurrentItem()?.childrenAreInReadOnlyTree
      },
      onSelect: showTemplateBrowser,
    }))

    // Here and below the configuration is read at each drawing. The values are set in the
    // "app:init" hook, later than this registration, so reading them once here would miss them.
    uiDecorators.decorate("left-bar:new-node-button", (_props, next) =>
      appConfig("tpl-browser")?.["left-bar-add-btn"] ? <NewFromTemplateButton /> : next(),
    )
    uiDecorators.decorate("add-child-button", (props, next) =>
      appConfig("tpl-browser")?.["add-child-btn"] ? <UseTemplateAddChildButton {...props} /> : next(),
    )
    // Adds to the list that came with the call and still goes on to next(), so the gallery stands
    // beside other extras instead of replacing them. Pages other than the main document's root
    // don't get it.
    uiDecorators.decorate("page:extras:top", ({ item, extras }, next) => {
      if (appConfig("tpl-browser")?.gallery && item.isMainDocumentRoot) extras.push(TemplateGallery)
      return next()
    })
    hooks.before("app:init", () => {
      // On the mobile layout the experiment isn't even asked for, and nothing below is changed.
      if (platformFlags.mobileLayout || !ioc("user").experiments.enabled("guide_g/pl/onboarding_exp3")) return
      appConfig.set("slash.hint", false)
      appConfig.set("tpl-browser.add-child-btn", true)
      appConfig.set("tpl-browser.left-bar-add-btn", true)
      updateState({ leftBarMode: LeftBarMode.AlwaysOpen })
    })
  },
}

export default templateBrowserProvider

function NewFromTemplateButton() {
  // The width leaves out both side margins: 24 + 24 = 48 pixels.
  return (
    <Button
      buttonStyle={ButtonStyle.Primary}
      style={{ width: "calc(100% - 48px)", marginTop: 12, marginLeft: 24, marginRight: 24 }}
      onClick={showTemplateBrowser}
    >
      <Icon icon="plus" /> New
    </Button>
  )
}

function UseTemplateAddChildButton({ item }: { item: Item }) {
  const theme = useTheme()
  // Both hooks come before the early return, because React needs the same hooks in the same order
  // at each drawing. Turned into a boolean, the query redraws the button when a search starts or
  // ends and not with each letter.
  const isSearching = useAppStateSelector(state => Boolean(state?.searchQuery))
  if (isSearching || item.childrenAreInReadOnlyTree) return null
  const size = platformFlags.mobileLayout ? 42 : 26
  // "all: unset" has to stay first: it resets whatever is declared before it in the same rule.
  const look = cssClass({
    all: "unset",
    display: "grid",
    placeItems: "center",
    width: size,
    height: size,
    marginTop: 8,
    borderRadius: "50%",
    backgroundColor: theme.buttonColorPrimary,
    color: theme.buttonTextColorPrimary,
    cursor: "pointer",
    "&:hover": { backgroundColor: theme.buttonHoverColorPrimary },
    ...focusRing,
    "@media print": { display: "none" },
  })
  // Shown while the pointer is over the round button. A click on the round button itself adds an
  // empty item, and this one opens the templates instead. The tooltip is interactive so that the
  // pointer can move onto it.
  const offer = (
    <Button buttonStyle={ButtonStyle.Primary} onClick={showTemplateBrowser}>
      Use template
    </Button>
  )
  return (
    <HoverTooltip content={offer} interactive placement="right" delay={0} style={{ padding: 0, background: "none" }}>
      <button
        type="button"
        className={`addChildButton ${look}`}
        aria-label="Add an item"
        onMouseDown={keepWriting}
        onClick={event => void expandAndAddChild(event.currentTarget)}
      >
        <Icon icon="plus" />
      </button>
    </HoverTooltip>
  )
}
