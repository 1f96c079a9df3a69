/*
 * Draws an introduction as a dialog and offers it to other code as the "intro" service, with show
 * and hide. The current slide index is the component's only state, and text, colour, picture and
 * buttons all follow from it. The last button calls hide, and the onFinish callback given to show
 * runs when the component unmounts.
 */
import { useEffect, useState } from "react"
import type { Provider } from "../../../metal/app"
import { appConfig, ioc } from "../../../metal/registries"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { DialogParagraph, DialogTitle } from "../../../org/kit/layers/dialog-text"
import { COLOR_GRAY_1 } from "../../../org/kit/style/colors"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"

/** Three slides that say what Plorin is good for. */
const introProvider: Provider = {
  name: "doc/plugins/intro",

  register(app) {
    app.resolver("intro", () => ({
      show: onFinish => ioc("dialogs").show(<Intro onFinish={onFinish} />),
      hide: () => ioc("dialogs").hide(),
    }))
  },
}

export default introProvider

/**
 * Shown in this order. The same index picks the picture from the "intro.images" setting, so moving
 * a slide here means moving its picture there too.
 */
const slides = [
  {
    title: "1. Get Focussed",
    color: "#BCF0DA",
    description: (
      <>
        Plorin is <b>lightning fast</b>: just start typing. <b>Collapse</b> the details so that only what matters shows.{" "}
        <b>Zoom</b> from the widest view to the smallest step in one click.
      </>
    ),
  },
  {
    title: "2. Get Organised",
    color: "#FCD9BD",
    description: (
      <>
        Any item can hold more items, as deep as you like, so everything has its place. <b>Tags</b> connect what lies
        far apart, and any list can become a <b>Kanban</b> board.
      </>
    ),
  },
  {
    title: "3. Get Peace of Mind",
    color: "#DCD7FE",
    description: (
      <>
        No more lost notes. One <b>search</b> goes through all that you have ever written, on <b>mobile</b> and on{" "}
        <b>desktop</b>.
      </>
    ),
  },
]

function Intro({ onFinish }: { onFinish(): void }) {
  const theme = useTheme()
  const [index, setIndex] = useState(0)
  // The effect returns onFinish as its cleanup and doesn't call it. With the empty dependency list
  // it runs at unmount, not on each slide change, and it stays the function from the first render.
  useEffect(() => onFinish, [])
  // The index can't leave the array: Previous is drawn only above 0, and Next turns into Get
  // Started on the last slide. With three slides it runs from 0 to 2.
  const { title, color, description } = slides[index]!
  const isLast = index === slides.length - 1
  const heading = { display: "inline-block", margin: "8px 0 12px", padding: "4px 8px", borderRadius: 4 }
  // The fixed ratio gives the picture its height from its width, 360 pixels at 640 wide, so the
  // text and buttons below don't jump when an image loads.
  const picture = { display: "block", width: "100%", aspectRatio: "16 / 9", borderRadius: 6 }
  return (
    <>
      <DialogTitle style={{ fontSize: 21 }}>How Plorin can help you?</DialogTitle>
      <h2
        className={cssClass({ ...heading, fontSize: 15, fontWeight: "bold", background: color, color: COLOR_GRAY_1 })}
      >
        {title}
      </h2>
      <img
        src={appConfig("intro.images")?.[index]}
        alt=""
        className={cssClass({ ...picture, outline: `1px solid ${theme.dialogBorder}` })}
      />
      <DialogParagraph style={{ minHeight: 72, fontSize: 16, lineHeight: "24px" }}>{description}</DialogParagraph>
      <div className={cssClass({ display: "flex", justifyContent: "flex-end", gap: 8 })}>
        {index > 0 && (
          <Button large onClick={() => setIndex(index - 1)}>
            Previous
          </Button>
        )}
        <Button
          large
          data-autofocus
          buttonStyle={ButtonStyle.Primary}
          onClick={() => (isLast ? ioc("intro").hide() : setIndex(index + 1))}
        >
          {isLast ? "Get Started" : "Next"}
        </Button>
      </div>
    </>
  )
}
