/*
 * Describes a guide in which a video and the outline take turns. A button on the landing screen
 * shows the video, whose marks carry lists of actions for given seconds. One mark stops for a
 * question, and either answer writes a verdict and plays on.
 */
import { recordingPath } from "../../../../org/kit/primitives/video-player"
import type { GuideAction, GuideButton, VideoMark } from "../../../model/guide"
import { named, open, setUp, typeIn, zoom } from "./writing"

const resize = (size: string): GuideAction => ({ actionType: "video-size-change", size })
const pauseVideo: GuideAction = { actionType: "video-pause" }

/**
 * The order counts: typeIn has no target and writes into the zoomed item, so home comes first, and
 * the verdict can be zoomed into only once it exists.
 */
const answer = (text: string, gid: string, verdict: string): GuideButton => ({
  text,
  actions: [
    { actionType: "video-instructions-hide" },
    resize("small"),
    zoom("ROOT"),
    typeIn([named(gid, open(verdict))]),
    zoom(gid),
    { actionType: "video-play" },
  ],
})

const quiz: GuideAction = {
  actionType: "video-instructions-show",
  instructions: {
    message: "Ada zoomed into the list. Ben only expanded it. Who clicked the bullet?",
    buttons: [
      { ...answer("Ada", "correct", "Right: the bullet zooms in"), standard: true },
      answer("Ben", "wrong", "It was Ada: the bullet zooms in, and the arrow expands"),
    ],
  },
}

/**
 * The pause at 5 ends when an answer plays the video again. The text at 7 has no target, so it
 * lands under the verdict that the answer zoomed into. The pause at 18 is final.
 */
const triggers: VideoMark[] = [
  { seconds: 2, actions: [resize("small")] },
  { seconds: 5, actions: [pauseVideo, resize("big"), quiz] },
  { seconds: 7, actions: [typeIn([named("first", "This video can write into your outline")]), zoom("first")] },
  { seconds: 18, actions: [zoom("ROOT"), typeIn(["That was the tour. The next line is yours"], "ROOT"), pauseVideo] },
]

/** A video that asks a question and writes into the outline. */
export default setUp({
  actionType: "landing-show",
  headline: "Ready to try Plorin?",
  expectation: "Watch a short video and answer one question.\nIt takes two minutes at most.",
  image: "/media/help/demo.jpg",
  buttons: [
    {
      text: "Let’s try it",
      actions: [{ actionType: "video-show", size: "big", videoURL: recordingPath("demo"), playing: true, triggers }],
    },
  ],
})
