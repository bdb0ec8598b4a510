/*
 * Asks what has to be known around a print and gives printCheques a yes or no to act on. For a
 * batch, confirmSingleBankJob comes first and confirmPrintingGuide second, and a no from either
 * ends the print before a job exists. Once the PDF is opened, confirmPrinted decides whether the
 * ledger's cheques are settled as printed or taken back.
 */
import { formatChequeAmount } from '../../../../common/cheques/amountInWords'
import { counted } from '../../../../common/text/counted'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import type { BatchView } from '../batch/batchView'
import { type PrinterJob, printGuideCount } from '../kept'

/**
 * The lines serve as React keys too, so no two lines of one question may be equal.
 */
function ask(title: string, lines: readonly string[], cancel?: null): Promise<boolean> {
  const text = lines.map(line => (
    <p key={line} className="not-first:mt-2">
      {line}
    </p>
  ))
  return confirmDialog({ title, text, cancel })
}

/** Until it has been accepted three times on this device. */
export async function confirmPrintingGuide(): Promise<boolean> {
  if (printGuideCount.read() >= 3) return true
  const isAccepted = await ask('Printing Guide:', [
    '1) Keep paper size as A4 on all devices.',
    '2) For normal printers: keep "Center Page" disabled.',
    '3) For high-quality printers: enable "Center Page" for better alignment.',
    'Press OK to continue.',
  ])
  // A refusal is not counted, so the guide comes back at the next print. The third yes writes 3,
  // and from then on the check above answers at once.
  if (isAccepted) printGuideCount.write(printGuideCount.read() + 1)
  return isAccepted
}

/** No browser tells whether its print dialog was cancelled, and the ledger's cheques leave the list on every device. */
export const confirmPrinted = ({ items, bank, amount }: PrinterJob) =>
  confirmDialog({
    title: items.length === 1 ? 'Was the cheque printed?' : `Were the ${items.length} cheques printed?`,
    text: `${bank}, ${formatChequeAmount(amount)}. What was not printed comes back to the list.`,
    confirm: 'Printed',
    cancel: 'Not printed',
    needsAnswer: true,
  })

/** A job holds the cheques of one bank; out of a list of several banks it is confirmed twice. */
export async function confirmSingleBankJob({ toPrint, bankGroups, bank }: BatchView): Promise<boolean> {
  const count = bankGroups.length
  if (count < 2) return true
  // A bank of null, or one whose group has left the list, finds nothing; the user is then told to
  // choose, and the print ends.
  const chosen = bankGroups.find(({ key }) => key === bank)
  if (!chosen) {
    const why = `These cheques use ${count} banks. Each bank is a separate print job.`
    await ask(
      'Select one bank before printing.',
      [toPrint.length ? `${why} All banks cannot be printed together.` : why],
      null,
    )
    return false
  }
  const name = chosen.bankName
  // With the groups Hill, Lake and Bay and Lake chosen, this gives "Hill, Bay".
  const others = bankGroups.flatMap(group => (group === chosen ? [] : [group.bankName])).join(', ')
  // The second question is put only after a yes to the first, and the job needs both.
  return (
    (await ask(`Warning: this selection uses ${count} banks.`, [
      'Only one bank can be printed in a job.',
      `This job prints ${name} only (${counted(toPrint.length, 'cheque')}).`,
      `${others} must be printed as a separate job.`,
      `Continue with ${name}?`,
    ])) && ask('Confirm again.', [`Print only ${name}?`, `${others} will not be included in this print job.`])
  )
}
