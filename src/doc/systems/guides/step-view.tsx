/*
 * Draws one guide step from its props and keeps no state, so what a click leads to is up to the
 * two callbacks. Both forms share one markup and start from the look of the bottom bar, which a
 * landing then overrides.
 */
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { SMALL_SCREEN } from "../../../org/kit/style/units"
import type { GuideStep } from "../../model/guide"
import { bottomBarLook, buttonRowClass, LAYERS } from "./screens"

interface Props {
  step: GuideStep
  /**
   * Gets the button's text, so two buttons with the same text can't be told apart by the receiver.
   */
  onButton(name: string): void
  onClose(): void
}

/** A step's words and buttons: a bar at the window's lower edge, or over all of it. */
export function StepView({ step: { headline, description, buttons = [], style }, onButton, onClose }: Props) {
  const theme = useTheme()
  // Any other style, or none, gives the bar.
  const isLanding = style === "landing"
  // Later entries win, so the spread of the bar's look must come first: a landing's `inset` of 0
  // and layer 1101 replace the bar's own edge and layer 2.
  const look = cssClass({
    ...bottomBarLook(theme),
    h2: { margin: "0 0 4px", fontSize: isLanding ? 36 : 20, lineHeight: 1.25, fontWeight: "bold" },
    p: { margin: 0, fontSize: isLanding ? 18 : 15, lineHeight: 1.4 },
    "> div:first-child": { flex: isLanding ? "none" : 1 },
    ...(isLanding
      ? {
          inset: 0,
          zIndex: LAYERS.landing,
          flexDirection: "column",
          justifyContent: "center",
          gap: 32,
          textAlign: "center",
          "> .iconButton": { position: "absolute", top: 16, right: 16 },
        }
      : {
          // The buttons get a line of their own.
          [SMALL_SCREEN]: {
            flexWrap: "wrap",
            justifyContent: "space-between",
            "> div:first-child": { flexBasis: "100%" },
          },
        }),
  })
  // The live region stays in place even without words, so that a screen reader can announce the
  // next step's text when it changes.
  return (
    <section className={`guide-step ${look}`} aria-label="Guide">
      <div aria-live="polite">
        {headline && <h2>{headline}</h2>}
        {description && <p>{description}</p>}
      </div>
      <div className={buttonRowClass()}>
        {buttons.map((name, place) => (
          <Button key={place} large buttonStyle={ButtonStyle.Primary} onClick={() => onButton(name)}>
            {name}
          </Button>
        ))}
      </div>
      <IconButton icon="times" label="Close the guide" onClick={onClose} />
    </section>
  )
}
