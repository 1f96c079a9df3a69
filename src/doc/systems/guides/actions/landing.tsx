/*
 * Fades a full-window title page in and out of a guide at the word of two actions. The landing
 * shown last is kept in `current`; the hide action, the page's own buttons and the Escape key all
 * end in hide(), which first draws the page transparent and takes it away once the fade is over. A
 * button's actions run through the guide handle that came with its landing. As they may put up
 * another landing meanwhile, hide() compares its own landing with `current` both before the fade
 * and after it.
 */
import { useEffect, useRef } from "react"
import { Button, ButtonStyle } from "../../../../org/kit/controls/button"
import { cssClass } from "../../../../org/kit/style/css-class"
import type { GuideAction, GuideActions } from "../../../model/guide"
import type { GuideHandle } from "../guide-runner"
import { buttonRowClass, LAYERS, overlayLook, showScreen } from "../screens"

/** In milliseconds. */
const FADE = 1000

interface GuideLanding {
  action: GuideActions["landing-show"]
  guide: GuideHandle
}

/**
 * Stays set after a hide, so hiding twice only repeats the fade. The error in actOnLanding comes
 * only when no landing was ever shown.
 */
let current: GuideLanding | undefined

/** A title page over the whole window, which waits for a click. */
export function actOnLanding(action: GuideAction, guide: GuideHandle): void {
  if (action.actionType === "landing-show") {
    current = { action, guide }
    showScreen("landing", <LandingPage landing={current} />)
  } else if (action.actionType === "landing-hide") {
    if (!current) throw new Error("The guide shows no landing")
    hide(current)
  }
}

function hide(landing: GuideLanding) {
  // A button's own actions may have shown the next one.
  if (current !== landing) return
  // Drawn once more rather than removed at once, since the opacity can only fade on an element
  // that is still there. `hidden` also makes the page inert, so its buttons take no second click
  // during the fade.
  showScreen("landing", <LandingPage landing={landing} hidden />)
  // Another landing may have come up within the second, and clearing the screen then would take
  // that one away.
  setTimeout(() => current === landing && showScreen("landing", null), FADE)
}

function LandingPage({ landing, hidden = false }: { landing: GuideLanding; hidden?: boolean }) {
  const { headline, expectation, image, buttons = [] } = landing.action
  const page = useRef<HTMLDivElement>(null)
  // Else keys would go on changing the outline behind it.
  useEffect(() => page.current!.focus(), [landing])
  return (
    <div
      ref={page}
      className={`guide-landing-page ${landingClass()}`}
      style={{ opacity: hidden ? 0 : 1 }}
      role="dialog"
      aria-label={headline}
      tabIndex={-1}
      inert={hidden}
      onKeyDown={event => event.key === "Escape" && hide(landing)}
    >
      {image && <img key={image} src={image} alt="" onError={event => (event.currentTarget.hidden = true)} />}
      <div>
        <h1>{headline}</h1>
        <h3>{expectation}</h3>
        <div className={`buttons ${buttonRowClass()}`}>
          {buttons.map(({ text, standard, actions = [] }, place) => (
            <Button
              key={place}
              huge
              buttonStyle={standard ? ButtonStyle.Standard : ButtonStyle.Primary}
              onClick={() => {
                // The run is not awaited, so the page fades while the actions go on. It is started
                // first: if it shows a new landing straight away, hide() finds `current` changed
                // and leaves that one alone.
                void landing.guide.run(actions)
                hide(landing)
              }}
            >
              {text}
            </Button>
          ))}
        </div>
        <p>🎧 This experience includes audio</p>
      </div>
    </div>
  )
}

const landingClass = () =>
  cssClass({
    ...overlayLook,
    inset: 0,
    zIndex: LAYERS.landing,
    display: "flex",
    alignItems: "center",
    justifyContent: "center",
    padding: 32,
    outline: "none",
    background: "#000",
    color: "#fff",
    transition: `opacity ${FADE}ms`,
    overflow: "hidden",
    // Words in the picture would mix with those before it.
    "> img": {
      position: "absolute",
      inset: 0,
      width: "100%",
      height: "100%",
      objectFit: "cover",
      opacity: 0.3,
      filter: "blur(12px)",
      transform: "scale(1.1)",
    },
    "> div": { position: "relative", maxWidth: 640 },
    h1: { margin: "0 0 16px", fontSize: 44, lineHeight: 1.15, fontWeight: "bold" },
    h3: { margin: "0 0 40px", fontSize: 20, lineHeight: 1.5, fontWeight: "normal", whiteSpace: "pre-line" },
    p: { marginTop: 32, fontSize: 14, textAlign: "center", opacity: 0.8 },
  })
