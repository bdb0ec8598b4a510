/*
 * Shows what is known of the print helper on this device and lets the person look for it again.
 * The status, the checking flag and both actions come from the caller. Badge and sentence are
 * derived from them in the same order: a running check first, then a missing status, then the last
 * answer.
 */
import { Button } from '../../../ui/controls/Button'
import { State } from '../../../ui/controls/State'
import type { LocalPrintServiceStatus } from '../../dispatch/transports/localPrintServiceStatus'
import { Section } from './Section'
import type { LocalService } from './useLocalService'

/**
 * Opening the section starts a check by itself. One button serves for both actions, cancelling
 * while a check runs and starting one otherwise. The list of ready printers is hidden during a
 * check, since the status may still be that of an earlier one.
 */
export function LocalServiceSection({ status, isChecking, check, cancel }: LocalService) {
  return (
    <Section title="Local print server (optional helper)" badge={badgeOf(status, isChecking)} onOpen={check}>
      <p className="text-muted">
        Run the print helper on the same device as this browser (port 9753). Opening this section checks for
        printers. Allow local network access if your browser asks. Detection keeps your saved printer
        selection.
      </p>
      <p role="status">{describe(status, isChecking)}</p>
      {status?.online && !isChecking && (
        <ul className="flex flex-wrap gap-2">
          {status.pos_printer && <ReadyPrinter name="Localhost POS" />}
          {status.barcode_printer && <ReadyPrinter name="Localhost Barcode" />}
        </ul>
      )}
      <div>
        <Button
          variant="quiet"
          title={isChecking ? 'Cancel connection check' : 'Connect to the local print helper'}
          onClick={isChecking ? cancel : check}
        >
          {isChecking ? 'Cancel' : 'Connect / Refresh'}
        </Button>
      </div>
    </Section>
  )
}

/**
 * Drawn only for a printer that the helper has reported, hence the fixed state.
 */
const ReadyPrinter = ({ name }: { name: string }) => (
  <li className="flex items-center gap-2">
    {name} <State tone="good">Connected</State>
  </li>
)

function badgeOf(status: LocalPrintServiceStatus | null, isChecking: boolean) {
  if (isChecking) return <State>…</State>
  if (!status) return <State>Not checked</State>
  if (status.online) return <State tone="good">Online</State>
  // Any reason beginning with "permission-" asks for access; every other one reads Offline.
  return <State tone="warn">{status.reason.startsWith('permission-') ? 'Needs access' : 'Offline'}</State>
}

function describe(status: LocalPrintServiceStatus | null, isChecking: boolean): string {
  if (isChecking) return 'Checking… Allow local printer access if your browser asks.'
  if (!status) return 'Click Connect / Refresh to find printers on this device.'
  // An offline status brings its own sentence. Past this line the helper is online and its printer
  // flags count.
  if (!status.online) return status.message
  // True counts as 1 and false as 0: a POS printer alone gives 1 + 0 = 1, and neither gives 0,
  // which leads to the advice to select one in the helper.
  const count = Number(status.pos_printer) + Number(status.barcode_printer)
  return count > 0
    ? `${count} printer(s) ready — choose them under Choose printers above.`
    : 'Helper online, but no printers are configured. Select a POS or barcode printer in the helper, then refresh.'
}
