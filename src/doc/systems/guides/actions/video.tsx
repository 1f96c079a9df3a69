/*
 * Plays a guide's video over the page and lets the video's clock set off further actions of the
 * guide. Each video action becomes a partial state, which the GuideVideo in `current` merges into
 * its own and draws through showScreen; what the user does in the player comes back the same way.
 * While the overlay is mounted, a timer reports the player's time to reach(), which runs the
 * actions of the marks just passed. A new video-show replaces `current`, and from then on changes
 * from the earlier video are dropped.
 */
import { useEffect, useRef } from "react"
import { ioc } from "../../../../metal/registries"
import { Button, ButtonStyle } from "../../../../org/kit/controls/button"
import { CONTROLS_HEIGHT, VideoPlayer } from "../../../../org/kit/primitives/video-player"
import { cssClass } from "../../../../org/kit/style/css-class"
import { useTheme } from "../../../../org/kit/style/theme-context"
import type { GuideAction, GuideActions, VideoInstructions } from "../../../model/guide"
import type { GuideHandle } from "../guide-runner"
import { buttonRowClass, LAYERS, overlayLook, PAGE_BOTTOM, showScreen } from "../screens"

/** In milliseconds. */
const POLL = 100

interface VideoState {
  playing: boolean
  ended: boolean
  size?: string | undefined
  instructions?: VideoInstructions | undefined
}

let current: GuideVideo | undefined
/**
 * Numbers the videos for their React keys, so that each video-show mounts a fresh player, even for
 * the same address.
 */
let shown = 0

/** A video over the page, whose clock runs a guide's actions. */
export function actOnVideo(action: GuideAction, guide: GuideHandle): void {
  const changes = changesBy(action)
  if (!changes) return
  // Comes before the change, so that the opening state goes to the new video and not to the one
  // before it.
  if (action.actionType === "video-show") current = new GuideVideo(action, guide)
  if (!current) throw new Error(`'${action.actionType}' came before any video`)
  current.change(changes)
}

/**
 * No object at all means that the action is not for the video, and actOnVideo leaves it alone. An
 * object whose value is undefined is still a change: hiding the instructions must carry the key,
 * or the merge would keep the old ones.
 */
function changesBy(action: GuideAction): Partial<VideoState> | undefined {
  switch (action.actionType) {
    case "video-show":
      return { playing: action.playing ?? false, size: action.size }
    case "video-pause":
      return { playing: false }
    case "video-play":
      return { playing: true }
    case "video-size-change":
      return { size: action.size }
    case "video-instructions-show":
      return { instructions: action.instructions }
    case "video-instructions-hide":
      return { instructions: undefined }
    default:
      return undefined
  }
}

class GuideVideo {
  private readonly key = ++shown
  private state: VideoState = { playing: false, ended: false }
  /**
   * The time of the last report in seconds, below which marks count as passed.
   */
  private position = 0

  constructor(
    readonly action: GuideActions["video-show"],
    readonly guide: GuideHandle,
  ) {}

  change(changes: Partial<VideoState>): void {
    // The player of a replaced video can still send an event, which would otherwise draw the old
    // video over the new one.
    if (current !== this) return
    this.state = { ...this.state, ...changes }
    // No change sets `ended` back, so later actions on a finished video still alter its state but
    // draw nothing. It takes a new video-show to see a video again.
    showScreen("video", this.state.ended ? null : <VideoOverlay key={this.key} video={this} {...this.state} />)
  }

  /** A mark that the user seeks back over is passed again. */
  reach(position: number): void {
    // The last position is left out and the new one included, so no mark runs twice while the
    // video plays on: with reports at 4.95, 5.05 and 5.15, a mark at 5 runs at the second only. A
    // jump forward runs all the marks it skips, in the order of the list. As the position starts
    // at 0, a mark has to lie above 0 to be passed.
    const passed = this.action.triggers?.filter(({ seconds }) => this.position < seconds && seconds <= position) ?? []
    this.position = position
    void this.guide.run(passed.flatMap(({ actions }) => actions))
  }
}

// No DialogBox: that would keep the keyboard, and the user works in the outline while the video plays in its corner.
function VideoOverlay({ video, playing, size = "small", instructions }: VideoState & { video: GuideVideo }) {
  const theme = useTheme()
  const player = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    // The ref is empty while no player is mounted, and such a tick is skipped. The clean-up stops
    // the clock together with the overlay.
    const timer = setInterval(() => player.current && video.reach(player.current.currentTime), POLL)
    return () => clearInterval(timer)
  }, [video])

  // In the corner the section has no height, and its box grows upwards out of the bottom edge, so
  // the section itself covers nothing of the outline. At any other size it fills the window with a
  // background of its own.
  const isSmall = size === "small"
  const look = cssClass({
    ...overlayLook,
    display: "flex",
    flexDirection: "column",
    alignItems: "center",
    justifyContent: isSmall ? "flex-end" : "center",
    transition: "width .5s, height .5s, right .5s, bottom .5s, background .5s",
    color: theme.dialogTextColor,
    ...(isSmall
      ? { zIndex: LAYERS.cornerVideo, right: 16, bottom: 16 + PAGE_BOTTOM, width: "min(400px, 100% - 32px)", height: 0 }
      : { zIndex: LAYERS.video, right: 0, bottom: 0, width: "100%", height: "100%", background: theme.background }),
    "> div": {
      flexShrink: 0,
      // As wide as lets the picture and the instructions fit a low window.
      width: `min(95%, (96vh - ${CONTROLS_HEIGHT + (instructions ? 140 : 0)}px) * 16 / 9)`,
      maxHeight: "96vh",
      overflow: "auto",
      borderRadius: 6,
      background: theme.dialogBackground,
      boxShadow: "0 2px 20px rgba(0, 0, 0, 0.25)",
    },
    p: { margin: "0 0 16px", fontSize: 20, textAlign: "center" },
  })
  // Counts as the end of the video, so that the overlay goes away and does not leave a dead player
  // over the page.
  const fail = () => {
    video.change({ ended: true })
    ioc.maybe("messages")?.failure("The video could not be played.")
  }
  return (
    <section className={`guide-video-container ${look}`} aria-label="Guide video">
      <div>
        {instructions && (
          <div style={{ padding: 24 }} aria-live="polite">
            {instructions.message && <p>{instructions.message}</p>}
            <div className={buttonRowClass()}>
              {instructions.buttons?.map(({ text, standard, actions = [] }, place) => (
                <Button
                  key={place}
                  large
                  buttonStyle={standard ? ButtonStyle.Standard : ButtonStyle.Primary}
                  onClick={() => void video.guide.run(actions)}
                >
                  {text}
                </Button>
              ))}
            </div>
          </div>
        )}
        <VideoPlayer
          ref={player}
          src={video.action.videoURL}
          label="Guide video"
          playing={playing}
          onPlaying={() => video.change({ playing: true })}
          onPause={() => video.change({ playing: false })}
          onEnd={() => video.change({ playing: false, ended: true })}
          onError={fail}
        />
      </div>
    </section>
  )
}
