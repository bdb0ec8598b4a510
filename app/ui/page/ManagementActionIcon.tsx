/*
 * Turns an action's name into its drawing. Names found in the table go through `Icon` as a single
 * path, while `back` has its own SVG because its two halves differ in colour.
 */
import { Icon } from '../controls/Icon'
import * as icons from '../controls/icons'

/**
 * The `undefined` in the type makes the compiler ask for a fallback, as a name that comes as data
 * may have no entry.
 */
const DRAWINGS: Record<string, string | undefined> = {
  check: icons.check,
  plus: icons.plus,
  calendar: icons.calendar,
  clock: icons.clock,
  attachment: icons.attachment,
  filter: icons.filter,
  settings: icons.gear,
  edit: icons.edit,
  delete: icons.trash,
  share: icons.share,
  mail: icons.mail,
  phone: icons.phone,
  location: icons.pin,
  lock: icons.lock,
  block: icons.block,
  search: icons.search,
}

/** The icons of the management pages by name, for actions that come as data. An unknown name only keeps the place. */
export function ManagementActionIcon({ name, size = 18 }: { name: string; size?: number }) {
  if (name === 'back') return <BackArrow size={size} />
  return <Icon of={DRAWINGS[name] ?? ''} size={size} data-action-icon={name} />
}

/**
 * The halves mirror each other at y = 12, and the shaft runs from 9.7 to 14.3.
 */
function BackArrow({ size }: { size: number }) {
  return (
    <svg
      className="shrink-0"
      viewBox="0 0 24 24"
      width={size}
      height={size}
      aria-hidden="true"
      focusable="false"
    >
      <path d="M11 4.5 3 12h18v-2.3H11z" fill="var(--ui-accent)" />
      <path d="M11 19.5 3 12h18v2.3H11z" fill="var(--ui-accent2)" />
    </svg>
  )
}
