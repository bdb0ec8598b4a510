/*
 * Shows for receipts and for labels which printer this device has chosen and whether it counts as
 * connected. Each job reads its own choice, and describe turns that choice and the detected
 * printers into a name and a flag, which set the dot, the tooltip and the text for screen readers.
 */
import { Card } from '../../../ui/controls/Card'
import { Dot } from '../../../ui/controls/State'
import { remoteUserOf } from '../../remote/remoteChoice'
import { isUsable } from '../detection'
import { isPrinter, type Printer, type PrinterRole } from '../printer'
import { PRINT_SERVICE, useChoice } from '../printerChoice'
import { typeLabel } from '../screen/printerTexts'

const WORDS = { receipt: 'POS', barcode: 'Barcode' }

export function PrinterStatusCard({ printers }: { printers: Printer[] }) {
  return (
    <Card title="Printer status">
      <p className="text-muted">
        Current POS and barcode printer connection status. Choose them in Printer Settings.
      </p>
      <dl className="mt-3 grid gap-2 sm:grid-cols-2">
        <ChosenPrinter job="receipt" printers={printers} />
        <ChosenPrinter job="barcode" printers={printers} />
      </dl>
    </Card>
  )
}

function ChosenPrinter({ job, printers }: { job: PrinterRole; printers: Printer[] }) {
  const [name, isConnected] = describe(job, useChoice(job), printers)
  const state = `${WORDS[job]} printer ${isConnected ? 'connected' : 'not connected'}`
  return (
    <div className="flex min-w-0 items-start gap-2" title={state}>
      <dt className="flex shrink-0 items-center gap-2 text-muted">
        <Dot tone={isConnected ? 'good' : undefined} />
        {WORDS[job]}:
      </dt>
      <dd className="min-w-0 font-semibold [overflow-wrap:anywhere]">
        {name}
        <span className="sr-only">, {state}</span>
      </dd>
    </div>
  )
}

/**
 * The print service and a remote user are choices without an entry in the list, so they are
 * recognised before it is searched. Both count as connected by being chosen; nothing is asked of
 * them here.
 */
function describe(job: PrinterRole, choice: string | null, printers: Printer[]): [string, boolean] {
  if (!choice) return ['Not set', false]
  if (choice === PRINT_SERVICE[job]) return [`Localhost ${WORDS[job]}`, true]
  if (remoteUserOf(choice)) return ['Remote (user)', true]
  // The role must match too. A choice that fits no printer of this job, as while the list is still
  // empty, gives a general name and "not connected".
  const printer = printers.find(one => one.role === job && isPrinter(one, choice))
  if (!printer) return [`${WORDS[job]} printer`, false]
  return [`${printer.name} (${typeLabel(printer)})`, isUsable(printer)]
}
