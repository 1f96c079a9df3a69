export type Embed = { kind: "video" | "post"; id: string }

const videoLink = /(?:youtu\.be\/|youtube\.com\/(?:watch|v|embed)(?:\.php)?(?:\?.*\bv=|\/))([\w-]+)/
const postLink = /https?:\/\/(?:(?:www|mobile)\.)?(?:twitter|x)\.com\/(?:#!\/)?\w+\/status(?:es)?\/(\d+)/

/** Real links are far shorter, and the patterns run for every row that has a link. */
const LONGEST_LINK = 2000

/** The video or post that an address leads to. Only its id is ever used, so no address decides what a frame loads. */
export function embedAt(address: string): Embed | undefined {
  if (address.length > LONGEST_LINK) return undefined
  const video = videoLink.exec(address)?.[1]
  if (video) return { kind: "video", id: video }
  const post = postLink.exec(address)?.[1]
  return post ? { kind: "post", id: post } : undefined
}
