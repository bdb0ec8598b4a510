/*
 * Lets the person pick a printer for each job and try it. Options and current value are worked out
 * from the jobs; a pick goes through choose, which first has a Windows queue saved as a printer if
 * need be, then stores the id, and only then adjusts the preferred remote user and reports a
 * chosen print service. The test button works on the same jobs.
 */
import { useState } from 'react'
import { showToast } from '../../../foundation/events'
import { isWindowsDeviceApp } from '../../../foundation/shells/nativeDevice'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Icon } from '../../../ui/controls/Icon'
import { print } from '../../../ui/controls/icons'
import { Select } from '../../../ui/controls/Select'
import { useTask } from '../../../ui/form/useTask'
import { forgetLocalhostPrintServerUrl } from '../../dispatch/transports/localPrintService'
import { selectWindowsPrinter } from '../../dispatch/transports/shellPrinters'
import { remoteUserOf } from '../../remote/remoteChoice'
import { autoDetectPrinters } from '../detection'
import type { PrinterRole } from '../printer'
import { PRINT_DIALOG, PRINT_SERVICE, storeChoice } from '../printerChoice'
import { alignPreferredRemoteUser, preferRemoteUser } from './preferredRemoteUser'
import { chosenOption, printerOptions, ROLE_NAMES, type Surroundings, WINDOWS_QUEUE } from './printerOptions'
import { tellOutcome } from './tellOutcome'
import { runTestPrint } from './testPrint'
import { useShellScope } from './useShellScope'

interface ChoosePrintersProps {
  jobs: Surroundings[]
  isLoading: boolean
  onServiceChosen: () => void
}

export function ChoosePrinters({ jobs, isLoading, onServiceChosen }: ChoosePrintersProps) {
  const [isSaving, setSaving] = useState(false)
  // Handed to selectWindowsPrinter, so that the printer is selected for this scope.
  const { scope } = useShellScope()

  async function choose(role: PrinterRole, picked: string) {
    // An option is either an id that can be stored as it is, or the queue prefix followed by a
    // Windows name. For the prefix plus "Kitchen", save gets "Kitchen" and gives back the id to
    // store.
    const id = picked.startsWith(WINDOWS_QUEUE)
      ? await save(role, picked.slice(WINDOWS_QUEUE.length))
      : picked
    // Null means that save failed and has already shown why; the earlier choice stays. An empty
    // string is not null and goes on to clear the choice.
    if (id === null) return
    // Each role has its own id for the print service, so the pick is compared with that of this
    // role only.
    const isService = id === PRINT_SERVICE[role]
    const isChosen = await tellOutcome(
      async () => {
        // The print service of this computer, whatever address was used before.
        if (isService) forgetLocalhostPrintServerUrl()
        // An empty pick is stored as null, which stands for no choice.
        storeChoice(role, id || null)
      },
      { done: chosenMessage(role, id), failed: 'Could not save the printer choice.' },
    )
    // Nothing below may act on a choice that was not stored.
    if (!isChosen) return
    // A remote choice names the user to prefer. In the Windows app every other choice, clearing
    // included, has the preference aligned again; a browser leaves it alone.
    if (remoteUserOf(id)) preferRemoteUser(remoteUserOf(id))
    else if (isWindowsDeviceApp()) alignPreferredRemoteUser()
    if (isService) onServiceChosen()
  }

  /** A printer that Windows has becomes one of this person's. */
  async function save(role: PrinterRole, windowsName: string): Promise<string | null> {
    // Disables both fields until the finally block, so that a second pick cannot overtake this
    // one.
    setSaving(true)
    try {
      const id = await selectWindowsPrinter(windowsName, role === 'barcode', scope)
      // Awaited before the id is returned, so the detection has run by the time the id becomes the
      // choice.
      await autoDetectPrinters()
      return id
    } catch (error) {
      // Something thrown that is no Error, or an Error with an empty message, leads to the fixed
      // text below.
      const reason = error instanceof Error && error.message
      showToast(reason || 'Could not select the Windows printer.', { type: 'error' })
      return null
    } finally {
      setSaving(false)
    }
  }

  return (
    <Card title="Choose printers">
      <p className="text-muted">
        {isWindowsDeviceApp()
          ? 'Select a Windows printer for each job type. POS Receipt Settings controls A4 or thermal paper size.'
          : 'Used for receipts and barcode labels. Selection is saved.'}
      </p>
      <div className="my-4 grid gap-4">
        {jobs.map(job => {
          const options = printerOptions(job)
          return (
            <Select
              key={job.role}
              label={`${ROLE_NAMES[job.role]} printer`}
              placeholder={options.length > 0 ? '— Select —' : 'No printer to choose yet'}
              help={helpFor(job.role)}
              options={options}
              value={chosenOption(job)}
              disabled={isLoading || isSaving || options.length === 0}
              onChange={id => choose(job.role, id)}
            />
          )
        })}
      </div>
      <TestButton jobs={jobs} isLoading={isLoading} />
    </Card>
  )
}

function helpFor(role: PrinterRole): string | undefined {
  // Under the last field it speaks for both.
  if (role === 'barcode') {
    return 'Saved selection — auto-select is off. Other online users (including this account on another device) with a connected printer appear as remote options.'
  }
  // Only the Windows app explains the receipt field; in a browser it has no help text.
  return isWindowsDeviceApp()
    ? 'None leaves the selection empty. Web print dialog lets you choose when printing. A selected printer receives receipts directly.'
    : undefined
}

/**
 * The special ids are tested first, and whatever is left is taken for an ordinary printer. An
 * empty id for the receipt role gives the role's name followed by "printer cleared".
 */
function chosenMessage(role: PrinterRole, id: string): string {
  const printer = `${ROLE_NAMES[role]} printer`
  if (!id) return `${printer} cleared`
  if (id === PRINT_DIALOG) return 'Web print dialog selected'
  if (remoteUserOf(id))
    return role === 'receipt' ? 'POS printer set (remote)' : 'Barcode printer set (remote)'
  if (id === PRINT_SERVICE.receipt) return 'POS printer set (localhost helper)'
  if (id === PRINT_SERVICE.barcode) return 'Barcode printer set (localhost helper)'
  return `${printer} selected`
}

/**
 * Keeps its own busy state, so a running test does not disable the fields above.
 */
function TestButton({ jobs, isLoading }: Omit<ChoosePrintersProps, 'onServiceChosen'>) {
  const task = useTask()
  // Without a choice the Windows app still has its print dialog.
  const hasTarget = isWindowsDeviceApp() || jobs.some(({ choice }) => choice)

  async function test() {
    // The outcome is a returned value, so a test that did not succeed is shown as an error toast
    // without an exception.
    const { success, message } = await runTestPrint(jobs)
    showToast(message, { type: success ? 'success' : 'error' })
    // The browser may have asked for the printer just now.
    void autoDetectPrinters()
  }

  return (
    <Button busy={task.isBusy} disabled={isLoading || !hasTarget} onClick={() => task.run(test)}>
      {!task.isBusy && <Icon of={print} size={16} />}
      {task.isBusy ? 'Printing…' : 'Test'}
    </Button>
  )
}
