import { useState } from 'react'
import { showToast } from '../../../foundation/events'
import { isWindowsDeviceApp } from '../../../foundation/shells/nativeDevice'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Icon } from '../../../ui/controls/Icon'
import { print } from '../../../ui/controls/icons'
import { Select } from '../../../ui/controls/Select'
import { setLocalhostPrintServerUrl } from '../../dispatch/transports/localPrintService'
import { selectWindowsPrinter } from '../../dispatch/transports/shellPrinters'
import { findReceiptPrinter } from '../chosenReceiptPrinter'
import { autoDetectPrinters } from '../detection'
import type { PrinterRole } from '../printer'
import { PRINT_DIALOG, PRINT_SERVICE, storeChoice } from '../printerChoice'
import { chosenOption, printerOptions, ROLE_NAMES, type Surroundings, WINDOWS_QUEUE } from './printerOptions'
import { printTestSlip } from './testSlip'

interface ChoosePrintersProps {
  jobs: Surroundings[]
  isLoading: boolean
  onServiceChosen: () => void
}

export function ChoosePrinters({ jobs, isLoading, onServiceChosen }: ChoosePrintersProps) {
  const [isSaving, setSaving] = useState(false)

  async function choose(role: PrinterRole, picked: string) {
    const id = picked.startsWith(WINDOWS_QUEUE)
      ? await save(role, picked.slice(WINDOWS_QUEUE.length))
      : picked
    if (id === null) return
    const isService = id === PRINT_SERVICE[role]
    // The print service of this computer, whatever address was used before.
    if (isService) setLocalhostPrintServerUrl(null)
    storeChoice(role, id || null)
    showToast(chosenMessage(role, id), { type: 'success' })
    if (isService) onServiceChosen()
  }

  /** A printer that Windows has becomes one of this person's. */
  async function save(role: PrinterRole, windowsName: string): Promise<string | null> {
    setSaving(true)
    try {
      const id = await selectWindowsPrinter(windowsName, role === 'barcode')
      await autoDetectPrinters()
      return id
    } catch (error) {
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
          : 'Used for receipts. Selection is saved.'}
      </p>
      <div className="my-4 grid gap-4">
        {jobs.map(job => {
          const options = printerOptions(job)
          return (
            <Select
              key={job.role}
              label={`${ROLE_NAMES[job.role]} printer`}
              placeholder={options.length > 0 ? '— Select —' : 'No printer to choose yet'}
              options={options}
              value={chosenOption(job)}
              disabled={isLoading || isSaving || options.length === 0}
              onChange={id => choose(job.role, id)}
            />
          )
        })}
      </div>
      {jobs.map(job => job.role === 'receipt' && <TestButton key={job.role} {...job} />)}
    </Card>
  )
}

function chosenMessage(role: PrinterRole, id: string): string {
  const printer = `${ROLE_NAMES[role]} printer`
  if (!id) return `${printer} cleared`
  if (id === PRINT_DIALOG) return 'Web print dialog selected'
  if (id === PRINT_SERVICE.receipt) return 'POS printer set (localhost helper)'
  if (id === PRINT_SERVICE.barcode) return 'Barcode printer set (localhost helper)'
  return `${printer} selected`
}

function TestButton({ choice, printers }: Surroundings) {
  const [isPrinting, setPrinting] = useState(false)
  const printer = findReceiptPrinter(choice ?? PRINT_DIALOG, printers)

  async function test() {
    if (!printer) return
    setPrinting(true)
    const { success, message } = await printTestSlip(printer)
    setPrinting(false)
    showToast(message, { type: success ? 'success' : 'error' })
    // The browser may have asked for the printer just now.
    void autoDetectPrinters()
  }

  return (
    <Button busy={isPrinting} disabled={!printer} onClick={test}>
      {!isPrinting && <Icon of={print} size={16} />}
      {isPrinting ? 'Printing…' : 'Test'}
    </Button>
  )
}
