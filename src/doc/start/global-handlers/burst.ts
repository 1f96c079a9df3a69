/**
 * Turns an element's text into loose characters that fly off at random and fade. They are placed
 * by the element's measured box but hang on the body, so they don't need it afterwards.
 */
const LONGEST = 20
/**
 * Longer than the 400 milliseconds of the animation, so a piece has faded before it is removed.
 */
const DURATION = 500

/** Makes the element's characters fly apart over the page. The element itself may go meanwhile. */
export function burst(element: HTMLElement): void {
  const { left, top, width } = element.getBoundingClientRect()
  // Spreading splits by code point, so a surrogate pair stays whole. Without text the loop below
  // doesn't run.
  const characters = [...(element.textContent ?? "")].slice(0, LONGEST)
  // Between -limit and limit: for 200, a draw of 0.75 gives 100.
  const random = (limit: number) => (2 * Math.random() - 1) * limit
  for (const [place, character] of characters.entries()) {
    const piece = document.createElement("span")
    piece.textContent = character
    Object.assign(piece.style, {
      position: "fixed",
      left: `${left + (place * width) / characters.length}px`,
      top: `${top}px`,
      zIndex: "400",
      pointerEvents: "none",
      color: "rgba(244, 102, 102, 0.4)",
      fontSize: getComputedStyle(element).fontSize,
      letterSpacing: "-0.5px",
    })
    document.body.append(piece)
    const scale = Math.random() * 20
    const transform =
      `translate(${random(200)}px, ${random(200)}px) scale(${scale}) ` +
      `rotate3d(${Math.random()}, ${Math.random()}, ${Math.random()}, ${random(180)}deg)`
    piece.animate([{}, { opacity: 0, transform }], { duration: 400, fill: "forwards", easing: "ease-out" })
    setTimeout(() => piece.remove(), DURATION)
  }
}
