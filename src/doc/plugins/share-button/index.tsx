import { useState } from "react"
import type { Provider } from "../../../metal/app"
import { ioc, uiDecorators } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { reportLog } from "../../../org/errors/report"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { Icon } from "../../../org/kit/icons/icon"
import { useTheme } from "../../../org/kit/style/theme-context"
import { tellNotLoaded } from "../../../org/messages/tell-not-loaded"
import { view } from "../../../org/ports/view"
import { isLoggedIn } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { addSharedSubtreeToRootProject } from "../../commands/page/add-shared-list"
import { getMainProjectTreeIfReady } from "../../lookups/open-trees"
import { pushNow } from "../../sync/driver"
import { invalidateInitializationData } from "../../sync/offline-snapshot"
import { newRecoveryCodes } from "../../systems/auth/new-recovery-codes"

/** In the header: a button that shares the page's item, and on the page of a link one that follows its list. */
const shareButtonProvider: Provider = {
  name: "doc/plugins/share-button",

  register() {
    uiDecorators.decorate("header:controls", (props, next) => {
      const { currentItem, pieces } = props
      if (currentItem.isMainDocumentRoot || !ioc.maybe("share:dialog")) return next()
      return next({ ...props, pieces: [...pieces, () => <ShareButton item={currentItem} />] })
    })
    uiDecorators.decorate("header:cta", (_, next) =>
      getMainProjectTreeIfReady()?.isShared() ? <FollowButton /> : next(),
    )
  },
}

export default shareButtonProvider

/** Adds the list that the page shows to the user's outline and goes there. A failure is shown in a dialog. */
async function followDoc(): Promise<void> {
  // New recovery codes would go with this page before the user has seen them, so the next one is told to show them.
  const search = newRecoveryCodes.length ? "?last_recovery_code_used" : ""
  // This page keeps no unsent edits once it is left.
  view.saveEditingContent()
  await pushNow()
  try {
    const address = await addSharedSubtreeToRootProject()
    trackAppEvent("Share>Embed: Succeeded")
    await ioc.maybe("keeper")?.flush()
    // The stored outline lacks the list, and may be that of somebody who never logged out.
    await invalidateInitializationData().catch(reportLog)
    location.assign(Object.assign(new URL(address), { search }))
  } catch (error) {
    trackAppEvent("Share>Embed: Failed", { error: (error as Error).message })
  }
}

function ShareButton({ item }: { item: Item }) {
  const theme = useTheme()
  const open = () => {
    ioc("share:dialog").openForItem(item)
    trackAppEvent("Share: Dialog opened from header button")
  }
  return (
    <IconButton
      className="headerShareButton"
      tooltip="Share"
      style={{ color: theme.headerButtonColor, cursor: "pointer" }}
      onClick={open}
    >
      <Icon icon="user-plus" size="lg" />
    </IconButton>
  )
}

function FollowButton() {
  const [isAdding, setAdding] = useState(false)

  const add = async () => {
    setAdding(true)
    await followDoc()
    setAdding(false)
  }
  const logInFirst = async () => {
    try {
      const { FollowLoginDialog } = await import("./follow-login-dialog")
      ioc("dialogs").show(<FollowLoginDialog onSuccess={add} />, { boxStyles: { width: 384 } })
    } catch (error) {
      await tellNotLoaded("The log-in form", error)
    }
  }

  return (
    <Button
      id="addSharedSubtreeToMyAccountButton"
      type="button"
      buttonStyle={ButtonStyle.Primary}
      disabled={isAdding}
      style={{ flexShrink: 0, margin: "0 4px 0 8px" }}
      onClick={isLoggedIn() ? add : logInFirst}
    >
      Follow this doc
    </Button>
  )
}
