/*
 * Draws a row of buttons for whatever the host has passed a handler for, and nothing if it passed
 * none. The handlers go straight to the buttons; no state is kept here. Appearance stands apart
 * from the list, as an icon without a caption at the end of the row.
 */
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { cheque, gear, pin, screen, settings } from '../../ui/controls/icons'

/** What works without signing in. Each tool is offered where the host can open it. */
export interface SignInToolActions {
  onOpenChequePrinting?: () => void
  onOpenAddressPrinting?: () => void
  onOpenDisplayScanner?: () => void
  /**
   * The one action that returns a promise: SignIn catches its failure and turns it into a notice.
   */
  onOpenAppSettings?: () => Promise<void>
  onOpenAppearance?: () => void
}

export function SignInTools(actions: SignInToolActions) {
  // The caption is the visible text and also the React key, so it has to be unique in this list.
  // The label replaces it for screen readers, and the hint appears as a tooltip.
  const tools = [
    {
      caption: 'Cheque',
      label: 'Open cheque printing',
      hint: 'Open cheque printing without login',
      icon: cheque,
      open: actions.onOpenChequePrinting,
    },
    {
      caption: 'Address',
      label: 'Open address printing',
      hint: 'Print delivery address labels without login',
      icon: pin,
      open: actions.onOpenAddressPrinting,
    },
    {
      caption: 'Display',
      label: 'Customer display - find devices',
      hint: 'Customer display - find POS on same WiFi',
      icon: screen,
      open: actions.onOpenDisplayScanner,
    },
    {
      caption: 'App Settings',
      label: 'App Settings',
      hint: 'App Settings',
      icon: gear,
      open: actions.onOpenAppSettings,
    },
  ].filter(tool => tool.open)
  // With Appearance alone the list is empty and the row still holds its icon; without that too,
  // null leaves no empty row behind.
  if (!tools.length && !actions.onOpenAppearance) return null
  return (
    <div className="flex items-start justify-between gap-2 sm:justify-end">
      {tools.length > 0 && (
        <fieldset aria-label="Tools without signing in" className="flex gap-1 sm:gap-2">
          {tools.map(({ caption, label, hint, icon, open }) => (
            <button
              key={caption}
              type="button"
              className="ui-btn ui-btn--ghost max-sm:flex-col max-sm:gap-1 max-sm:px-2 max-sm:text-xs"
              aria-label={label}
              title={hint}
              onClick={open}
            >
              <Icon of={icon} />
              {caption}
            </button>
          ))}
        </fieldset>
      )}
      {actions.onOpenAppearance && (
        <IconButton name="Appearance" icon={settings} onClick={actions.onOpenAppearance} />
      )}
    </div>
  )
}
