import type { ReactElement } from "react"
import { Icon, type IconName, type IconPack } from "../../../org/kit/icons/icon"
import { useTheme } from "../../../org/kit/style/theme-context"
import { searchQueryNodes } from "./registry"

export const SEARCH_HELPER_MENUS = [
  "jumpTo",
  "tags",
  "mentions",
  "dates",
  "changes",
  "changedBy",
  "searchOperators",
] as const
export type SearchHelperMenuName = (typeof SEARCH_HELPER_MENUS)[number]

/** A value that an operator suggests. */
export interface AutocompleteOption {
  /** The operator that it completes, with its colon. */
  pattern: string
  /** As the list shows it. */
  value: string
  label: string
  icon: ReactElement
  displayOrder: number
}

/** An entry of the list under the search box: choosing it puts `value` into the query. */
export interface OperatorValue {
  value: string
  label: string
  icon?: ReactElement
}

export function searchAutocompleteOption(
  pattern: string,
  label: string,
  icon: IconName | ReactElement,
  order?: number,
): AutocompleteOption {
  return {
    pattern,
    value: label.charAt(0).toUpperCase() + label.slice(1),
    label,
    icon: typeof icon === "string" ? searchOperatorIcon(icon) : icon,
    displayOrder: order || 999,
  }
}

export function searchOperatorIcon(icon: IconName, pack: IconPack = "fal"): ReactElement {
  return <OperatorIcon icon={icon} pack={pack} />
}

/** What the operators suggest that are available now: all of them, or those of one helper menu. */
export function operatorAutocomplete(menu?: SearchHelperMenuName): OperatorAutocomplete {
  const nodes = searchQueryNodes().filter(node => !menu || node.searchHelperMenu === menu)
  return new OperatorAutocomplete(nodes.flatMap(node => node.autocompleteOptions))
}

export class OperatorAutocomplete {
  constructor(private readonly options: readonly AutocompleteOption[]) {}

  hasPattern(text: string): boolean {
    return this.options.some(option => option.pattern === text)
  }

  patterns(): string[] {
    return [...new Set(this.options.map(option => option.pattern))]
  }

  /** "is:c" → "is:complete". */
  autocomplete(word: string): OperatorValue[] {
    const [operator, typed] = word.split(":")
    if (typed === undefined) return []
    return this.options
      .filter(({ pattern, value }) => {
        return pattern === `${operator}:` && value !== typed && value.toLowerCase().startsWith(typed.toLowerCase())
      })
      .sort((a, b) => a.displayOrder - b.displayOrder)
      .map(({ pattern, value, icon }) => ({ value: (pattern + value).toLowerCase(), label: value, icon }))
  }
}

function OperatorIcon({ icon, pack }: { icon: IconName; pack: IconPack }) {
  return <Icon icon={icon} pack={pack} fixedWidth style={{ color: useTheme().gray4 }} />
}
