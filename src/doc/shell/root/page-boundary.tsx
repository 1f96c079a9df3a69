/*
 * Wraps the page of one item in an error boundary, which puts a notice in place of the children
 * when drawing them throws. The notice offers another try and a way to the root of the main tree.
 */
import type { PropsWithChildren } from "react"
import { ErrorBoundary } from "../../../org/errors/error-boundary"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { cssClass } from "../../../org/kit/style/css-class"
import type { Item } from "../../classes/item"
import { navigate } from "../../commands/location"
import { getMainProjectTree } from "../../lookups/open-trees"

const noticeClass = cssClass({
  display: "flex",
  flexWrap: "wrap",
  justifyContent: "center",
  gap: 12,
  padding: "160px 24px 0",
  "& p": { flexBasis: "100%", margin: 0, textAlign: "center" },
})

/** Says so when the zoomed item can't be drawn. Going to any other item draws the page again. */
export function PageBoundary({ item, children }: PropsWithChildren<{ item: Item }>) {
  // The second button is left out on the main root, where it would lead back to the page that has
  // just failed.
  const notice = (_error: Error, retry: () => void) => (
    <div className={noticeClass} role="alert">
      <p>This page couldn't be shown. Nothing in your outline has been lost.</p>
      <Button buttonStyle={ButtonStyle.Primary} onClick={retry}>
        Try again
      </Button>
      {!item.isMainDocumentRoot && <Button onClick={goHome}>Go to Home</Button>}
    </div>
  )
  return (
    <ErrorBoundary fallback={notice} retryFor={item}>
      {children}
    </ErrorBoundary>
  )
}

/**
 * The root is looked up at the click, so it belongs to the tree that is open then.
 */
const goHome = () => void navigate(getMainProjectTree().getRootProject().projectReference)
