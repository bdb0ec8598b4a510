import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { IconButton } from '../../../ui/controls/IconButton'
import { refresh, trash } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { autoDetectPrinters, isUsable } from '../detection'
import { isPrinter, type Printer } from '../printer'
import { readChoice, storeChoice } from '../printerChoice'
import { deletePrinter, setDefaultPrinter } from '../printerRegistry'
import { statusText, typeLabel } from './printerTexts'
import { tellOutcome } from './tellOutcome'

interface SavedPrintersProps {
  /** Null until they have been read. */
  printers: Printer[] | null
  hasFailed: boolean
}

export function SavedPrinters({ printers, hasFailed }: SavedPrintersProps) {
  /** One change at a time. */
  const [busy, setBusy] = useState<{ id: string; action: 'default' | 'remove' } | null>(null)

  async function change({ id }: Printer, action: 'default' | 'remove', work: () => Promise<unknown>) {
    if (busy) return
    setBusy({ id, action })
    await work()
    await autoDetectPrinters()
    setBusy(null)
  }

  const makeDefault = (printer: Printer) =>
    change(printer, 'default', () =>
      tellOutcome(() => printHere(printer), {
        done: 'Default printer updated',
        failed: 'Failed to set default',
      }),
    )

  async function remove(printer: Printer) {
    const isSure = await confirmDialog({
      title: `Remove "${printer.name}" from your printers?`,
      text: 'This cannot be undone.',
      confirm: 'Remove',
      danger: true,
    })
    if (!isSure) return
    await change(printer, 'remove', () =>
      tellOutcome(() => forget(printer), { done: 'Printer removed', failed: 'Failed to remove printer' }),
    )
  }

  return (
    <Card
      title={`Your saved printers (${printers?.length ?? 0})`}
      headerExtra={
        !!printers?.length && (
          <IconButton
            name="Refresh"
            title="Refresh which printers are connected"
            icon={refresh}
            className="-my-2"
            onClick={autoDetectPrinters}
          />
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
        <p className="text-muted">None yet. Add a printer above, then choose it for receipts.</p>
      )}
      <ul className="-mb-2">
        {printers?.map(printer => (
          <li
            key={printer.id}
            className="flex items-center gap-2 border-t border-line/55 py-3 first:border-0 first:pt-1"
          >
            <PrinterFacts {...printer} />
            {!printer.isDefault && (
              <Button
                variant="quiet"
                size="sm"
                busy={busy?.id === printer.id && busy.action === 'default'}
                onClick={() => makeDefault(printer)}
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

function PrinterFacts(printer: Printer) {
  const status = statusText(printer)
  return (
    <div className="min-w-0 flex-1">
      <h3 className="text-md font-semibold [overflow-wrap:anywhere]">{printer.name}</h3>
      <p className="mt-1 flex flex-wrap items-center gap-x-2 gap-y-1 text-sm text-muted">
        {typeLabel(printer)}
        {status && <State tone={isUsable(printer) ? 'good' : undefined}>{status}</State>}
        {printer.role === 'barcode' && <State>Barcode</State>}
        {printer.isDefault && <State tone="info">Default</State>}
      </p>
    </div>
  )
}

/** Who makes a printer his default expects the next receipt there. */
async function printHere({ id, role }: Printer): Promise<void> {
  await setDefaultPrinter(id)
  storeChoice(role, id)
}

/** A device must not go on naming a printer that is gone. */
async function forget(printer: Printer): Promise<void> {
  await deletePrinter(printer.id)
  const choice = readChoice(printer.role)
  if (choice && isPrinter(printer, choice)) storeChoice(printer.role, null)
}
