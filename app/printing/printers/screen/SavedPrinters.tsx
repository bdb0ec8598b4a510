/*
 * Lists the person's printers, with buttons to connect, make default or remove each. Setting a
 * default and removing both go through change, which lets one run at a time and detects the
 * printers again before it frees the buttons. The list itself comes in as a prop, so a change
 * shows once the detection has brought new printers.
 */
import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { IconButton } from '../../../ui/controls/IconButton'
import { refresh, trash } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { makeDefault } from '../defaultPrinter'
import { autoDetectPrinters, isUsable } from '../detection'
import type { Printer } from '../printer'
import { forgetPrinter } from '../printerRegistry'
import { BluetoothConnection, BluetoothNotifications } from './BluetoothButtons'
import { statusHint, statusText, typeLabel } from './printerTexts'
import { tellOutcome } from './tellOutcome'

interface SavedPrintersProps {
  /** Null until they have been read. */
  printers: Printer[] | null
  /**
   * Matters only while printers is null; a list that has been read stays on show after a later
   * failure.
   */
  hasFailed: boolean
}

export function SavedPrinters({ printers, hasFailed }: SavedPrintersProps) {
  /** One change at a time. */
  const [busy, setBusy] = useState<{ id: string; action: 'default' | 'remove' } | null>(null)

  // Takes the work as a function, so that nothing starts before the busy check has passed.
  async function change({ id }: Printer, action: 'default' | 'remove', work: () => Promise<unknown>) {
    // A second press is dropped, not queued.
    if (busy) return
    setBusy({ id, action })
    // The outcome is not looked at: tellOutcome has told it, and the detection follows a reported
    // failure as well.
    await work()
    await autoDetectPrinters()
    // Only now, so the button stays busy until the detection is done and not just the change
    // itself.
    setBusy(null)
  }

  // Needs no question first, unlike removal, since another printer can be made the default
  // afterwards.
  const setDefault = (printer: Printer) =>
    change(printer, 'default', () =>
      tellOutcome(() => makeDefault(printer), {
        done: 'Default printer updated',
        failed: 'Failed to set default',
      }),
    )

  // The question comes before change, so an open dialog does not block the other printers'
  // buttons.
  async function remove(printer: Printer) {
    const isSure = await confirmDialog({
      title: `Remove "${printer.name}" from your printers?`,
      text: 'This cannot be undone.',
      confirm: 'Remove',
      danger: true,
    })
    // Declining leaves everything as it was, without a message or a new detection.
    if (!isSure) return
    await change(printer, 'remove', () =>
      tellOutcome(() => forgetPrinter(printer), {
        done: 'Printer removed',
        failed: 'Failed to remove printer',
      }),
    )
  }

  // The heading counts 0 while nothing has been read. Null then gives the loading line or, after a
  // failure, the retry button, and an empty list gives advice. The refresh and notification
  // buttons need at least one printer.
  return (
    <Card
      title={`Your saved printers (${printers?.length ?? 0})`}
      headerExtra={
        !!printers?.length && (
          <span className="flex">
            <BluetoothNotifications printers={printers} />
            <IconButton
              name="Refresh"
              title="Refresh which printers are connected"
              icon={refresh}
              className="-my-2"
              onClick={autoDetectPrinters}
            />
          </span>
        )
      }
    >
      {!printers && !hasFailed && <p className="text-muted">Loading…</p>}
      {!printers && hasFailed && (
        <p role="alert" className="flex items-center justify-between gap-3 text-bad">
          Failed to load printers
          <Button variant="quiet" onClick={autoDetectPrinters}>
            Try again
          </Button>
        </p>
      )}
      {printers?.length === 0 && (
        <p className="text-muted">None yet. Add a printer above, then choose it for Receipt or Barcode.</p>
      )}
      <ul className="-mb-2">
        {printers?.map(printer => (
          <li
            key={printer.id}
            className="flex flex-wrap items-center justify-end gap-2 border-t border-line/55 py-3 first:border-0 first:pt-1"
          >
            <PrinterFacts {...printer} />
            <BluetoothConnection printer={printer} disabled={busy?.id === printer.id} />
            {!printer.isDefault && (
              <Button
                variant="quiet"
                size="sm"
                busy={busy?.id === printer.id && busy.action === 'default'}
                onClick={() => setDefault(printer)}
              >
                Set as default
              </Button>
            )}
            <IconButton
              name={`Remove ${printer.name}`}
              title="Remove printer"
              icon={trash}
              busy={busy?.id === printer.id && busy.action === 'remove'}
              onClick={() => remove(printer)}
            />
          </li>
        ))}
      </ul>
    </Card>
  )
}

/**
 * Shows the name, type and marks of one printer. The status is drawn in the good tone only if the
 * printer is usable, and is left out when its text is empty. The Barcode and Default marks are
 * independent, so a printer can carry both.
 */
function PrinterFacts(printer: Printer) {
  const status = statusText(printer)
  return (
    <div className="min-w-0 flex-1 basis-36">
      <h3 className="text-md font-semibold [overflow-wrap:anywhere]">{printer.name}</h3>
      <p className="mt-1 flex flex-wrap items-center gap-x-2 gap-y-1 text-sm text-muted">
        {typeLabel(printer)}
        {status && (
          <span title={statusHint(printer)}>
            <State tone={isUsable(printer) ? 'good' : undefined}>{status}</State>
          </span>
        )}
        {printer.role === 'barcode' && <State>Barcode</State>}
        {printer.isDefault && <State tone="info">Default</State>}
      </p>
    </div>
  )
}
