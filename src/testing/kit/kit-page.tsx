/*
 * Draws the showcase and font samples under a header with two dropdowns, one for the theme and one
 * for the font set. A choice goes into the address and into component state, and the new render
 * passes the matching theme and font down through providers. Styles that lie outside the
 * components, on the body and the scrollbars, are put in place by an effect. App state comes from
 * the store, which must be set up before the first render.
 */
import { useEffect, useLayoutEffect, useState } from "react"
import { ioc, uiDecorators } from "../../metal/registries"
import { Dropdown, DropdownOption } from "../../org/kit/controls/dropdown"
import { cssClass } from "../../org/kit/style/css-class"
import { FontProvider } from "../../org/kit/style/font-context"
import { FONT_OPTIONS, getFont } from "../../org/kit/style/font-metrics"
import { putGlobalStyle } from "../../org/kit/style/global-style"
import type { Theme } from "../../org/kit/style/theme"
import { ThemeProvider, useTheme } from "../../org/kit/style/theme-context"
import { getTheme, THEME_OPTIONS } from "../../org/kit/style/themes"
import { units } from "../../org/kit/style/units"
import { MessageBanner, NoticeToast } from "../../org/messages"
import { AppStateProvider } from "../../org/state/react-bindings"
import { getAppState, subscribeToAppState } from "../../org/state/store"
import { FontSamples } from "./font-samples"
import { Showcase } from "./showcase"

/** Every control, menu, dialog, sheet and notice, in the theme and font set that the address names. */
export function KitPage() {
  const [themeName, setTheme] = useChoice("theme", "default")
  const [fontName, setFont] = useChoice("font", "system")
  const state = useCurrentState()
  const theme = getTheme(themeName)
  const font = getFont(fontName)

  // A layout effect runs before the browser paints, so a new theme doesn't appear for a moment on
  // the old background.
  useLayoutEffect(() => {
    putGlobalStyle("body", {
      margin: 0,
      background: pictureOf(theme),
      color: theme.defaultFontColor,
      fontFamily: font.fontFamily,
      fontSize: font.defaultFontSize,
      fontWeight: font.fontWeight,
      userSelect: "none",
    })
    putGlobalStyle("::-webkit-scrollbar", theme.webkitScrollbar)
    putGlobalStyle("::-webkit-scrollbar-thumb", theme.webkitScrollbarThumb)
  }, [theme, font])

  return (
    <AppStateProvider state={state}>
      <ThemeProvider value={theme}>
        <FontProvider value={font}>
          <header className={cssClass(headerLook(theme))}>
            <b style={{ flexGrow: 1 }}>UI kit</b>
            <Choice label="Theme" options={THEME_OPTIONS} chosen={themeName} choose={setTheme} />
            <Choice label="Font" options={FONT_OPTIONS} chosen={fontName} choose={setFont} />
          </header>
          <main className={cssClass(pageLook(theme))}>
            <Showcase />
            <FontSamples />
          </main>
          <MessageBanner />
          <NoticeToast />
          {uiDecorators("app:pieces", ({ pieces }) => pieces.map((piece, n) => <div key={n}>{piece()}</div>), {
            pieces: [],
          })}
          <Containers />
        </FontProvider>
      </ThemeProvider>
    </AppStateProvider>
  )
}

function Containers() {
  // Both are looked up during rendering, so they must be registered before the page is drawn. The
  // capital letters matter: JSX takes a lower-case tag for a plain HTML element.
  const [Popups, Dialogs] = [ioc("poppy:container"), ioc("dialogs:container")]
  return (
    <>
      <Popups />
      <Dialogs />
    </>
  )
}

interface ChoiceProps {
  label: string
  options: { name: string; prettyName: string }[]
  chosen: string
  choose: (name: string) => void
}

/**
 * If the chosen name is in none of the options, as a mistyped address can cause, no entry is
 * marked as selected.
 */
function Choice({ label, options, chosen, choose }: ChoiceProps) {
  const theme = useTheme()
  return (
    <Dropdown label={label} style={{ background: theme.pageBackground }}>
      {options.map(({ name, prettyName }) => (
        <DropdownOption key={name} label={prettyName} isSelected={name === chosen} onSelect={() => choose(name)} />
      ))}
    </Dropdown>
  )
}

/** A choice that the page's address keeps, so that a reload shows the same. */
function useChoice(name: string, fallback: string): [string, (value: string) => void] {
  // The address is read for the first render only. The fallback replaces a missing parameter, not
  // an empty one: "?theme=" yields an empty name.
  const [value, setValue] = useState(() => new URLSearchParams(location.search).get(name) ?? fallback)
  return [
    value,
    next => {
      // Starting from the full address keeps the other choice: setting font to "b" on "?theme=a"
      // gives "?theme=a&font=b".
      const address = new URL(location.href)
      address.searchParams.set(name, next)
      // Replacing the entry neither reloads the page nor adds a step to the back button. React
      // doesn't notice it, hence the state change that follows.
      history.replaceState(null, "", address)
      setValue(next)
    },
  ]
}

function useCurrentState() {
  const [state, setState] = useState(getAppState)
  // What subscribing returns serves as the effect's cleanup, and the empty list keeps one
  // subscription for the life of the page.
  useEffect(() => subscribeToAppState(setState), [])
  return state
}

/**
 * With background "red" and image "a.png" this gives "red url(/a.png) center / cover fixed"; the
 * colour shows until the picture has loaded.
 */
const pictureOf = ({ background, backgroundImage }: Theme) =>
  backgroundImage ? `${background} url(/${backgroundImage}) center / cover fixed` : background

/**
 * Sticks to the top while the page scrolls beneath it. Padding and border count within the 48
 * pixels because of the border-box sizing.
 */
const headerLook = (theme: Theme) => ({
  position: "sticky",
  top: 0,
  zIndex: 2,
  display: "flex",
  alignItems: "center",
  gap: units(2),
  height: 48,
  padding: `0 ${units(3)}px`,
  boxSizing: "border-box",
  background: theme.headerBackground,
  borderBottom: theme.headerBorder,
  color: theme.headerTextColor,
})

const pageLook = (theme: Theme) => ({
  maxWidth: 1040,
  margin: `${units(3)}px auto`,
  padding: units(4),
  boxSizing: "border-box",
  background: theme.pageBackground,
  boxShadow: theme.pageBoxShadow,
})
