import { type Ref, useEffect, useImperativeHandle, useRef } from "react"

/** The path of one of the recordings that come with Plorin. */
export const recordingPath = (scene: string) => `/media/help/${scene}.webm`

interface Props {
  src: string
  /** What a screen reader says. */
  label: string
  /** Starts each new video. */
  autoPlay?: boolean
  /** Plays and pauses. Whoever gives it follows `onPlaying` and `onPause`: the user has controls, too. */
  playing?: boolean
  onPlaying?(): void
  /** Also when the browser refuses to start the video. */
  onPause?(): void
  onEnd?(): void
  /** The video can't be loaded or played. */
  onError?(): void
  ref?: Ref<HTMLVideoElement>
}

/** As high as the browser draws the controls, at the bottom of the player. The recordings have their captions there. */
export const CONTROLS_HEIGHT = 64

/** The browser's own player, as wide as its parent. It fetches no more than the first picture before it plays. */
export function VideoPlayer(props: Props) {
  const { src, label, autoPlay = false, playing } = props
  const video = useRef<HTMLVideoElement>(null)
  useImperativeHandle(props.ref, () => video.current!, [])

  useEffect(() => {
    if (playing === false) video.current!.pause()
    if (!(playing ?? autoPlay)) return
    // Other refusals only say that a pause or another video came first, or are told by `onError`.
    video.current!.play().catch((error: Error) => error.name === "NotAllowedError" && props.onPause?.())
  }, [src, playing, autoPlay])

  return (
    <div style={{ position: "relative", aspectRatio: "16 / 9", paddingBottom: CONTROLS_HEIGHT, background: "#000" }}>
      <video
        ref={video}
        src={src}
        aria-label={label}
        controls
        controlsList="nofullscreen nodownload"
        playsInline
        preload="metadata"
        style={{ position: "absolute", width: "100%", height: "100%", objectPosition: "top" }}
        onPlay={() => props.onPlaying?.()}
        onPause={() => props.onPause?.()}
        onEnded={() => props.onEnd?.()}
        onError={() => props.onError?.()}
      />
    </div>
  )
}
