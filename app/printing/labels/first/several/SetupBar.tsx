/*
 * Draws the strip that names the barcode printer, shows whether it can be reached, and lets the
 * user pick the templates to print. The printer state and the choice of templates are handed in,
 * so the only state held here is that of the running connect task. A pick goes out through
 * `toggle` and comes back as a new `chosen` on a later render. Connecting opens the browser's USB
 * list first and refreshes the printer state after it.
 */
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { check, down, settings } from '../../../../ui/controls/icons'
import { Dot } from '../../../../ui/controls/State'
import { useTask } from '../../../../ui/form/useTask'
import { Menu } from '../../../../ui/layers/Menu'
import { usePage } from '../../../../ui/page/usePage'
import { askForDevice, isNothingChosen } from '../../../dispatch/transports/usbChooser'
import { webUsb } from '../../../dispatch/transports/webUsb'
import { isMobile } from '../../jobs/screen/PrinterStrip'
import type { LabelPrinterState } from '../../jobs/screen/useLabelPrinter'
import { messageOf } from '../../jobs/showLabelToast'
import { tell } from '../../jobs/tell'
import type { useChosenTemplates } from './useChosenTemplates'

interface SetupBarProps {
  templates: ReturnType<typeof useChosenTemplates>
  state: LabelPrinterState
  /**
   * Turns the dot to a warning, adds the note about USB, and is one of the three conditions for
   * the Connect button, beside WebUSB support and a mobile device.
   */
  isUnplugged: boolean
}

/** Which templates print, and on which printer. */
export function SetupBar({ templates: { all, chosen, toggle }, state, isUnplugged }: SetupBarProps) {
  const { openPage } = usePage()
  const { printer } = state
  const connecting = useTask()

  // Browsers open the USB list only in answer to a user's gesture, so nothing is awaited before
  // askForDevice. The refresh must follow it, or the state would still describe the time before
  // the pick. Closing the list without a pick gets a plain notice, not an error.
  async function connect() {
    try {
      await askForDevice(printer?.transport === 'usb' ? printer.usbId : '')
      await state.refresh()
      tell('Printer connected', 'success', 2_000)
    } catch (error) {
      if (isNothingChosen(error)) tell('No device selected')
      else tell(messageOf(error, 'Could not connect printer'), 'error')
    }
  }

  // `includes` compares objects, which works because `chosen` holds the very objects of `all`. An
  // unpicked template keeps an invisible tick, so that the labels stay in line.
  const items = all.map(template => ({
    key: template.key,
    label: `${template.template_name}${template.is_default ? ' · Default' : ''}`,
    isChecked: chosen.includes(template),
    icon: <Icon of={check} size={16} className={chosen.includes(template) ? '' : 'invisible'} />,
    onSelect: () => toggle(template),
  }))
  const manage = {
    label: 'Manage Templates',
    icon: <Icon of={settings} size={16} />,
    onSelect: () => openPage('barcodeSettings'),
  }
  // Three picks read "3 Templates Selected", a single one reads as its own name, and none as the
  // prompt. The word Template stands in for a blank name.
  const summary =
    chosen.length > 1
      ? `${chosen.length} Templates Selected`
      : chosen[0]
        ? chosen[0].template_name || 'Template'
        : 'Select Templates'

  return (
    <section aria-label="Print setup" className="ui-card flex flex-wrap items-center gap-2">
      <p className="mr-auto flex min-w-0 items-center gap-2 [overflow-wrap:anywhere] max-sm:w-full">
        <Dot tone={printer && !isUnplugged ? 'good' : 'warn'} />
        <span>
          Barcode printer: <strong>{printer ? printer.name || 'Default' : 'Not set'}</strong>
          {isUnplugged && ' (USB not connected)'}
        </span>
      </p>
      {isUnplugged && webUsb() && isMobile() && (
        <Button
          variant="quiet"
          title="Select USB printer to connect"
          busy={connecting.isBusy}
          onClick={() => connecting.run(connect)}
        >
          {connecting.isBusy ? 'Connecting…' : 'Connect'}
        </Button>
      )}
      <Button
        variant="quiet"
        title="Change barcode printer in Printer Settings"
        onClick={() => openPage('printerSettings')}
      >
        Printer Settings
      </Button>
      {all.length > 0 && (
        <Menu
          label="Select Template"
          items={[...items, manage]}
          trigger={
            <Button variant="quiet" title="Select Template" className="max-w-64">
              <span className="truncate">{summary}</span>
              <Icon of={down} size={16} />
            </Button>
          }
        />
      )}
    </section>
  )
}
