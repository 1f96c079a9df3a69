import { Dropdown, DropdownOption } from "../../../org/kit/controls/dropdown"
import { platformFlags } from "../../../org/platform/flags"
import { AccessLevel } from "../../model/access-level"

interface Props {
  /** What a screen reader says before the level. */
  label: string
  level: AccessLevel
  onChoose(level: AccessLevel): void
  /** What the highest level is called. */
  adminLabel?: string
  /** A further option on the mobile layout, which has no room for a button of its own. */
  unshare?: { subtext: string; onSelect(): void }
}

export function LevelChooser({ label, level, onChoose, adminLabel = "Admin", unshare }: Props) {
  const options = [
    { value: AccessLevel.ADMIN, label: adminLabel, subtext: "Can edit and share with others" },
    { value: AccessLevel.EDIT_ACCESS, label: "Can edit", subtext: "Can edit but not share" },
    { value: AccessLevel.READ_ACCESS, label: "Can view", subtext: "Can only view, not edit" },
  ]
  return (
    <Dropdown label={label} style={{ flexShrink: 0 }}>
      {options.map(({ value, ...texts }) => (
        <DropdownOption key={value} {...texts} isSelected={value === level} onSelect={() => onChoose(value)} />
      ))}
      {unshare && platformFlags.mobileLayout && <DropdownOption label="Unshare" {...unshare} />}
    </Dropdown>
  )
}
