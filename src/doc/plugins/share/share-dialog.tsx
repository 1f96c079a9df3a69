import { type FormEvent, useState } from "react"
import { uiDecorators } from "../../../metal/registries"
import { drawPieces } from "../../../org/errors/draw-pieces"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { TextInput } from "../../../org/kit/controls/text-input"
import { DialogParagraph, DialogTitle } from "../../../org/kit/layers/dialog-text"
import { Spinner } from "../../../org/kit/primitives/spinner"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { ignoreSecondClick } from "../../../org/platform/ignore-second-click"
import { getUserId } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { shownName } from "../../classes/shown-text"
import { ExportFormat, exporters } from "../../commands/export"
import { AccessLevel } from "../../model/access-level"
import type { SharedEmailRecord } from "../../model/item-record"
import { MailWhereabouts } from "../../systems/settings/mail-whereabouts"
import type { ProjectTree } from "../../trees/project-tree"
import { LevelChooser } from "./level-chooser"
import { LinkSection, LocalAddressNote, ShareSheetButton } from "./link-section"
import { changeLevel, invite, isSent, parseInvites, removePerson } from "./share-actions"

/** Who may open the item and how. A mirror shows and changes the sharing of its original. */
export function ShareDialog({ item }: { item: Item }) {
  const theme = useTheme()
  const shown = item.toDestination()
  const tree = shown.projectTree
  const isPageRoot = shown.isSharedRoot && tree?.isMainProjectTree
  if (!tree?.isAdminAccess() || isPageRoot) return <OwnAccess tree={tree} />

  const info = item.sharedInfo
  const invitations = info?.getEmailInfos() ?? []
  const isOwn = ({ user_id }: SharedEmailRecord) => user_id === getUserId()
  return (
    <div className={cssClass({ fontSize: 14, lineHeight: "20px" }, "shareDialog")}>
      <DialogTitle>{shownName(item)}</DialogTitle>
      {uiDecorators("sharing:title:after", drawPieces, { item, pieces: [] })}
      {platformFlags.mobileLayout && platformFlags.packagedApp && <ShareContent item={item} />}
      <h2 className={heading}>Invite people</h2>
      <InviteForm item={item} />
      <ul className={cssClass({ margin: "8px 0 0" })}>
        {[...invitations.filter(isOwn), ...invitations.filter(entry => !isOwn(entry))].map(entry => (
          <PersonRow key={entry.email} item={item} entry={entry} isOwn={isOwn(entry)} />
        ))}
      </ul>
      {invitations.some(({ email, user_id }) => user_id === undefined && isSent(item, email)) && <MailWhereabouts />}
      <hr className={cssClass({ margin: "20px 0", border: "none", borderTop: `1px solid ${theme.dialogBorder}` })} />
      <LinkSection item={item} />
      <LocalAddressNote />
    </div>
  )
}

/** For a list that isn't the user's to share. Without a tree, its owner has closed it. */
function OwnAccess({ tree }: { tree: ProjectTree | undefined }) {
  const access = !tree || tree.isReadOnly() ? "view only" : "edit"
  // Only the page of a link knows that link. Elsewhere the list's address opens for nobody but its followers.
  const isLinkPage = tree?.isMainProjectTree && tree.shareType === "url"
  const address = isLinkPage && tree.getRootProject().projectReference.getSharedUrl()
  return (
    <>
      {/* The field stays clear of the close button and its label. */}
      <DialogParagraph style={{ margin: address ? "0 40px 28px 0" : "0 40px 0 0" }}>
        You have {access} access to this {tree?.isMainProjectTree ? "shared" : "embedded"} document
      </DialogParagraph>
      {address && <TextInput readOnly autoFocus autoSelect label="Link" value={address} />}
    </>
  )
}

function ShareContent({ item }: { item: Item }) {
  const text = () => exporters[ExportFormat.Html]([item.projectReference], true)
  return (
    <>
      <h2 className={heading}>Share content</h2>
      <ShareSheetButton label="Share content" text={text} />
      <DialogParagraph>Copy and send the formatted content of this document</DialogParagraph>
    </>
  )
}

function InviteForm({ item }: { item: Item }) {
  const { mobileLayout } = platformFlags
  const [text, setText] = useState("")
  const [error, setError] = useState<string | null>(null)
  const [level, setLevel] = useState<AccessLevel>(AccessLevel.ADMIN)

  const submit = (event: FormEvent) => {
    event.preventDefault()
    const parsed = parseInvites(text)
    if ("error" in parsed) return setError(parsed.error)
    setError(null)
    setText("")
    invite(item, parsed.emails, level)
  }

  return (
    <form noValidate onSubmit={submit}>
      <div className={cssClass({ display: "flex", alignItems: "baseline", gap: 8 })}>
        <TextInput
          placeholder="Enter emails"
          label="Emails to invite"
          inputMode="email"
          autoCapitalize="off"
          spellCheck={false}
          autoFocus={!mobileLayout}
          value={text}
          error={error}
          onChange={event => setText(event.target.value)}
        />
        <LevelChooser label="Access for new invitations" level={level} onChoose={setLevel} />
        {!mobileLayout && (
          <Button type="submit" buttonStyle={ButtonStyle.Primary}>
            Invite
          </Button>
        )}
      </div>
      {mobileLayout && (
        <Button large type="submit" buttonStyle={ButtonStyle.Primary} style={{ width: "100%", marginTop: 12 }}>
          Send invitation
        </Button>
      )}
    </form>
  )
}

function PersonRow({ item, entry, isOwn }: { item: Item; entry: SharedEmailRecord; isOwn: boolean }) {
  const { email, permission_level, user_id } = entry
  const isConfirmed = isSent(item, email)
  const remove = () => {
    // The next person's button comes under the pointer.
    ignoreSecondClick()
    removePerson(item, email)
  }
  return (
    <li className={cssClass({ display: "flex", alignItems: "center", gap: 8, minHeight: 24, padding: "4px 0" })}>
      <span className={cssClass({ flex: 1, minWidth: 0, overflowWrap: "anywhere" })}>
        {email}
        {isOwn && <b className={cssClass({ fontWeight: "bold" })}>{"\u00a0"}(you)</b>}
        {isConfirmed && user_id === undefined && (
          <i className={cssClass({ marginLeft: 8, fontSize: 12, fontStyle: "italic" })}> invited</i>
        )}
      </span>
      {!isConfirmed && <Spinner size={16} />}
      {!isOwn && (
        <LevelChooser
          label={`Access of ${email}`}
          level={permission_level}
          onChoose={level => changeLevel(item, email, level)}
          unshare={{ subtext: "Stop sharing with this person", onSelect: remove }}
        />
      )}
      {!isOwn && !platformFlags.mobileLayout && (
        <Button type="button" buttonStyle={ButtonStyle.Secondary} aria-label={`Remove ${email}`} onClick={remove}>
          Remove
        </Button>
      )}
    </li>
  )
}

const heading = cssClass({ margin: "16px 0 8px", fontSize: 14, fontWeight: "bold" })
