import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer } from '../../app/auth/testing'
import { openShop } from '../../app/data/sales/testing'
import { storeChoice } from '../../app/printing/printers/printerChoice'
import { testReceipt } from '../../app/printing/printers/testReceipt'
import { executeRemotePrintJob } from '../../app/printing/remote/executeJob'
import { setWindowsRemotePrintingEnabled } from '../../app/printing/remote/remoteChoice'
import { installAndroidShell } from './androidShell'
import { installWindowsShell } from './windowsShell'

const command_id = 'v3pcmd_print_receipt_6'
/**
 * Each job gets its own copy of the top level, since the same `receipt` serves several jobs.
 */
const receive = (action: string, print_data: object) =>
  executeRemotePrintJob({ action, print_data: { ...print_data }, sale_number: '', command_id })
const receipt = testReceipt([['Soap', 1, 100]], {})

/**
 * The prefix keeps `printRaw` and drops questions such as `listPrinters`, so the result holds only
 * the arguments of print calls, in their order.
 */
const printed = () => {
  const calls: { name: string; args: object }[] = Reflect.get(window, 'shellCalls')
  return calls.filter(({ name }) => name.startsWith('print')).map(({ args }) => args)
}

beforeEach(async () => {
  await openShop()
  fakeServer()
})
afterEach(() => {
  vi.restoreAllMocks()
  // Both are removed, whichever the test installed, or the next test would find two shells at
  // once.
  for (const shell of ['TavroDesktopBridge', 'TavroPluginCore']) Reflect.deleteProperty(window, shell)
})

test('the Windows app prints for others on its chosen printer only, and not while that is switched off', async () => {
  const printers = [{ id: 'windows:1', name: 'HP', transport: 'system', device: 'HP', status: 'connected' }]
  installWindowsShell({ capabilities: ['queueStatus', 'physicalPrinterStatus'], printers })
  // The print dialog is a valid choice for receipts, but it is no printer of the shell, so a job
  // from elsewhere can't use it.
  storeChoice('receipt', 'web:print-dialog')
  await expect(receive('print_receipt', receipt)).rejects.toThrow('Select a Windows printer for this job')

  storeChoice('receipt', 'windows:1')
  setWindowsRemotePrintingEnabled(false)
  await expect(receive('print_receipt', receipt)).rejects.toThrow('Remote Printing is disabled')
  setWindowsRemotePrintingEnabled(true)
  await receive('print_receipt', receipt)
  expect(printed()).toMatchObject([{ id: 'windows:1', job: command_id }])
})

test('the Android app prints for others without a question, and refuses what would need one', async () => {
  const printers = [{ id: 'android:1', name: 'Pocket', transport: 'usb', status: 'connected' }]
  // The shell has no other operations: any further one that the page tried would reject.
  installAndroidShell({ methods: ['listPrinters', 'printRaw'], answers: { listPrinters: { printers } } })
  const onSheets = { ...receipt, receipt_settings: { use_a4_receipt: true } }
  await expect(receive('print_receipt', onSheets)).rejects.toThrow(
    'Android A4 printing requires confirmation',
  )
  await expect(receive('print_label', { zpl: '^XA^XZ' })).rejects.toThrow('Connect an Android label printer')
  await receive('print_receipt', receipt)
  expect(printed()).toMatchObject([{ id: 'android:1', allowUsbPrompt: false }])
})
