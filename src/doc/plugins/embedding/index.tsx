/*
 * Finds the video or post behind the first link of an item's name and draws it in a sandboxed
 * frame below the name. embedOf is the one place that decides this, and the name's class, the
 * frame and both search operators rely on it. The feature flag gates the rendering and the
 * operators, and two "ignore" settings then decide for each kind whether a frame is made. A post's
 * frame reports its height by message, which is remembered by post id for later mounts.
 */
import { useEffect, useRef, useState } from "react"
import type { Provider } from "../../../metal/app"
import { reactor } from "../../../metal/registries"
import { ToggleRow } from "../../../org/kit/controls/toggle-row"
import { cssClass } from "../../../org/kit/style/css-class"
import { embedOrigins } from "../../../org/util/content-policy"
import type { Item } from "../../classes/item"
import { isFeatureOn } from "../../features/feature"
import { stateOperator } from "../../search/operators"
import { addSearchQueryNode } from "../../search/query/registry"
import { SettingSwitch, useSettingToggle } from "../../settings/use-setting-toggle"
import { AttributeType } from "../../text/attribute-registry"
import type { LinkValue } from "../../text/kinds/link"
import { type Embed, embedAt } from "./links"

/** Shows the video or post that the first link of a name leads to, in a frame that can't reach the page. */
const embeddingProvider: Provider = {
  name: "doc/plugins/embedding",

  register() {
    // Registered whether or not the feature is on; isAvailable on the classes does the gating.
    addSearchQueryNode("has:video", () => HasVideoQueryNode)
    addSearchQueryNode("has:tweet", () => HasTweetQueryNode)

    reactor.plug({
      active: isOn,
      reactor: {
        Settings: { register: ({ sections }) => sections.push({ title: "Embed", Options: EmbedSettings }) },
        ItemRender: {
          nameClasses({ item, classes }) {
            if (embedOf(item)) classes.push("name--with-embedder")
          },
          // The key holds kind and id, so another link in the same name mounts a new frame with
          // its own height state.
          self({ item, slots }) {
            const embed = embedOf(item)
            if (embed) slots.after.push(<Embedded key={embed.kind + embed.id} {...embed} />)
          },
        },
      },
    })
  },
}

export default embeddingProvider

const isOn = () => isFeatureOn("embedding_third_party")

/**
 * The pattern is only a cheap sieve: "box.com" passes it because it ends in "x.com", and embedAt
 * then turns it down.
 */
function embedOf(item: Item): Embed | undefined {
  // Reading a name's spans is dear, and few names hold one of these hosts.
  if (!/youtu|(twitter|x)\.com/.test(item.name)) return undefined
  // Only the first link counts. If it leads elsewhere, a video link after it is not embedded.
  const link = item.nameContentText.spans.firstOf(AttributeType.Link)
  return link && embedAt((link.value as LinkValue).href)
}

/**
 * Makes a search class for one kind. Both classes ask embedOf, so a search finds what the outline
 * would embed.
 */
function embedOperator(token: string, icon: "youtube" | "twitter", kind: Embed["kind"]) {
  return class extends stateOperator({ token, icon, test: item => embedOf(item)?.kind === kind }) {
    static override isAvailable = isOn
  }
}

const HasVideoQueryNode = embedOperator("has:video", "youtube", "video")
const HasTweetQueryNode = embedOperator("has:tweet", "twitter", "post")

/**
 * The settings say "ignore", so the embed belongs to their OFF state. The child is a function,
 * which lets the frame be created only when it is called for.
 */
function Embedded({ kind, id }: Embed) {
  return (
    <SettingSwitch name={kind === "video" ? "ignore_youtube" : "ignore_twitter"} turned="OFF">
      {() => (
        <div className={cssClass(ownLine, "belowName")}>{kind === "video" ? <Video id={id} /> : <Post id={id} />}</div>
      )}
    </SettingSwitch>
  )
}

/**
 * A basis of 100% without shrinking gives the embed a flex line of its own.
 */
const ownLine = {
  flex: "0 0 100%",
  minWidth: 0,
  boxSizing: "border-box",
  margin: "7px 0 4px",
  "@media print": { display: "none" },
} as const

const confined = {
  // "Same origin" is the frame's own, never ours. It may open links in new windows, but can't lead this one away.
  sandbox: "allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox",
  referrerPolicy: "strict-origin",
  loading: "lazy",
} as const

function Video({ id }: { id: string }) {
  return (
    <div className={cssClass({ maxWidth: 540 })}>
      <div className={cssClass(videoBox, "embed")}>
        <iframe
          {...confined}
          title="YouTube video"
          src={`${embedOrigins.video}/embed/${id}`}
          width={560}
          height={315}
          allowFullScreen
        />
      </div>
    </div>
  )
}

/**
 * 56.25% is 9 / 16 of the width, as vertical padding is measured by width. At 540px the box is
 * 303.75 + 30 = 333.75px high, and the frame is stretched over it.
 */
const videoBox = {
  position: "relative",
  padding: "30px 0 56.25%",
  overflow: "hidden",
  borderRadius: 3,
  "> iframe": { position: "absolute", inset: 0, width: "100%", height: "100%", border: 0 },
} as const

/** By post id, so that a row which is drawn again has its height at once. */
const postHeights = new Map<string, number>()
/**
 * Bounds what a frame can claim: a reported height of 5000 becomes 2000.
 */
const TALLEST_POST = 2000

function Post({ id }: { id: string }) {
  const frame = useRef<HTMLIFrameElement>(null)
  // 250 holds until the frame has reported a height for this id.
  const [height, setHeight] = useState(postHeights.get(id) ?? 250)

  useEffect(() => {
    const follow = ({ source, data }: MessageEvent) => {
      // Every window may post messages here, so only those from this very frame count. Several
      // posts on a page thus don't set each other's heights.
      const call = source === frame.current?.contentWindow ? data?.["twttr.embed"] : undefined
      const told: unknown = call?.method === "twttr.private.resize" && call.params?.[0]?.height
      // With another method `told` is false or undefined and ends here. Written as !(told > 0),
      // the test also turns NaN away.
      if (typeof told !== "number" || !(told > 0)) return
      postHeights.set(id, Math.min(told, TALLEST_POST))
      setHeight(postHeights.get(id)!)
    }
    window.addEventListener("message", follow)
    // Without this, each unmounted post would leave a listener behind.
    return () => window.removeEventListener("message", follow)
  }, [id])

  const src = `${embedOrigins.post}/embed/Tweet.html?id=${id}&dnt=true`
  return <iframe {...confined} ref={frame} title="Tweet" src={src} height={height} className={cssClass(postFrame)} />
}

// A frame whose colour scheme differs from its page's gets a white ground.
const postFrame = { display: "block", width: "100%", maxWidth: 540, border: 0, colorScheme: "light" }

/**
 * The rows say "Embed" while the settings say "ignore", so each switch shows the opposite of its
 * setting.
 */
function EmbedSettings() {
  const noVideos = useSettingToggle("ignore_youtube")
  const noPosts = useSettingToggle("ignore_twitter")
  return (
    <>
      <ToggleRow on={!noVideos.on} onClick={noVideos.toggle}>
        Embed YouTube videos
      </ToggleRow>
      <ToggleRow on={!noPosts.on} onClick={noPosts.toggle}>
        Embed Tweets
      </ToggleRow>
    </>
  )
}
