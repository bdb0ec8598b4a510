/*
 * Offers one-off commands for the chosen label printer: reading its settings, printing its
 * configuration, calibrating and resetting. Every command button is built by one helper, which
 * runs its work through a shared useTask, so a single busy flag locks the whole panel. A reading
 * is kept in state here, passed to the parent and drawn at the bottom beside the setup of the
 * first template, so the two can be compared.
 */
import { useReducer, useState } from 'react'
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { Button } from '../../../ui/controls/Button'
import { useTask } from '../../../ui/form/useTask'
import { Dialog } from '../../../ui/layers/Dialog'
import type { LabelPrinter } from '../../printers/chosenLabelPrinter'
import { getBarcodePrinterMaxSpeed } from '../../printers/labelPrinterProfile'
import { showLabelToast } from '../jobs/showLabelToast'
import { LabelPageSetup } from './LabelPageSetup'
import { PrinterReading } from './PrinterReading'
import { sendPrinterCommand } from './printerCommands'
import { type PrinterSettingsReadResult, readPrinterSettings } from './readPrinterSettings'
import { type DrawButton, SpeedAndDarkness } from './SpeedAndDarkness'

interface PanelProps {
  open: boolean
  printer: LabelPrinter | null
  printerLabel: string
  /** The chosen designs. */
  templates: readonly BarcodeTemplateV2[]
  onReadResult: (result: PrinterSettingsReadResult) => void
  onClose: () => void
}

/** Single commands to the label printer. What was read from it stays while the panel is closed. */
export function PrinterCommandsPanel({
  open,
  printer,
  printerLabel,
  templates,
  onReadResult,
  onClose,
}: PanelProps) {
  const [reading, setReading] = useState<PrinterSettingsReadResult>()
  // The label of the button pressed last. It is not cleared afterwards, since it counts only
  // together with isBusy; labels must therefore differ, or two buttons would show the busy text at
  // once.
  const [begun, setBegun] = useState('')
  const { isBusy, run } = useTask()
  // The model lies in the device's settings, which tell nobody of a change.
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  // This has to stay below the hooks, which React needs in the same order on every render.
  // Returning null hides the dialog but keeps the component mounted, and with it the reading.
  if (!open) return null

  async function read() {
    // Drops the earlier reading first, so old values are not taken for new ones while the printer
    // is being asked or if the read throws.
    setReading(undefined)
    const result = await readPrinterSettings(printer)
    setReading(result)
    // The parent receives failed results too and has to look at success itself.
    onReadResult(result)
    if (!result.success) showLabelToast(result.message, 'error')
  }

  // Also handed to SpeedAndDarkness, so its buttons share the same busy flag and are disabled
  // without a printer.
  const button: DrawButton = (label, busyLabel, work) => (
    <Button
      variant="quiet"
      disabled={!printer}
      onClick={() => {
        setBegun(label)
        // The check for printer is for the type: the button is disabled while it is null. Work
        // gets the printer of the render in which the press happened.
        void run(() => printer && work(printer))
      }}
    >
      {isBusy && begun === label ? busyLabel : label}
    </Button>
  )
  const isUsb = printer?.transport === 'usb'
  // Undefined when nothing is chosen. Its speed and darkness are part of the key of
  // SpeedAndDarkness below, so changing either, or the printer, mounts that part anew and discards
  // the state it held.
  const [template] = templates
  // The footer lies outside the fieldset that locks the other controls, so it needs its own
  // disabled while a command runs.
  const footer = (
    <Button variant="quiet" disabled={isBusy} onClick={onClose}>
      Close
    </Button>
  )

  return (
    <Dialog
      title="Printer commands"
      closeName="Close printer commands"
      size="lg"
      focusesClose
      busy={isBusy}
      footer={footer}
      onClose={onClose}
    >
      <fieldset disabled={isBusy} className="grid min-w-0 grid-cols-1 gap-3.5">
        <p className="text-sm text-muted">
          {isUsb
            ? 'Read settings from a USB ZPL printer that sends replies. A USB connection alone does not confirm that replies are available.'
            : 'This printer connection sends commands but cannot return printer settings to the app. A ZPL printer can print its own configuration label instead.'}
        </p>
        <p className="[overflow-wrap:anywhere]">
          Target barcode printer: <strong>{printer ? printerLabel : 'Not set'}</strong>
        </p>
        {printer ? (
          <SpeedAndDarkness
            key={`${printer.key} ${template?.speed} ${template?.darkness}`}
            {...{ printer, template, button }}
            onModel={redraw}
          />
        ) : (
          <p className="text-sm text-warn">Select a barcode printer first</p>
        )}
        <div className="flex flex-wrap gap-2 border-t border-line pt-3.5 max-sm:*:flex-auto">
          {isUsb && button('Read printer settings', 'Reading…', read)}
          {button('Print ZPL configuration label', 'Sending…', to => sendPrinterCommand('configuration', to))}
          {button('Calibrate', '…', to => sendPrinterCommand('calibrate', to))}
          {button('Reset Printer', '…', to => sendPrinterCommand('reset', to))}
          {button('Factory Reset', '…', to => sendPrinterCommand('factory-reset', to))}
        </div>
        <p className="text-xs text-muted">
          The configuration command uses printer media and works only on printers that understand ZPL.
        </p>
        <h3 className="border-t border-line pt-3.5 font-semibold">Label page setup</h3>
        <LabelPageSetup
          templates={templates}
          maxSpeed={printer ? getBarcodePrinterMaxSpeed(printer) : Infinity}
        />
        {reading && <PrinterReading result={reading} />}
      </fieldset>
    </Dialog>
  )
}
