/*
 * Follows the printers of Windows through the page: as the choice for receipts, as saved printers
 * and as offers on the screen. Each test starts signed in, with empty local storage and a shell
 * that knows one printer. The first test is one chain of steps: selecting an unknown device adds
 * it to the shell, and only then is the first printer forgotten, so that the second remains alone.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../app/auth/testing'
import { selectWindowsPrinter } from '../../app/printing/dispatch/transports/shellPrinters'
import { chosenReceiptPrinter } from '../../app/printing/printers/chosenReceiptPrinter'
import { storeChoice } from '../../app/printing/printers/printerChoice'
import { forgetPrinter, getAllLocalPrinters } from '../../app/printing/printers/printerRegistry'
import { printerOptions } from '../../app/printing/printers/screen/printerOptions'
import { withoutOfflineDB } from '../../app/storage/testing'
import { installWindowsShell } from './windowsShell'

const device = '\\\\office\\HP'

beforeEach(async () => {
  await withoutOfflineDB()
  localStorage.clear()
  signIn()
  // Built anew for each test, because the shell adds to this very array.
  const printers = [{ id: 'windows:1', name: 'HP', transport: 'system', device, status: 'connected' }]
  installWindowsShell({ capabilities: ['queueStatus', 'physicalPrinterStatus'], printers })
})

test('receipts go to a printer of Windows, or to the print dialog', async () => {
  storeChoice('receipt', 'windows:1')
  expect(await chosenReceiptPrinter()).toMatchObject({ transport: 'shell', windowsName: device })
  storeChoice('receipt', 'web:print-dialog')
  expect(await chosenReceiptPrinter()).toMatchObject({ transport: 'dialog' })
  // A device that the shell already has gives its existing id; 'XP-80' is new and is added first.
  expect(await selectWindowsPrinter(device, false)).toBe('windows:1')
  storeChoice('receipt', await selectWindowsPrinter('XP-80', false))
  expect(await chosenReceiptPrinter()).toMatchObject({ name: 'XP-80', windowsName: 'XP-80' })
  const [hp] = await getAllLocalPrinters()
  if (hp) await forgetPrinter(hp)
  expect(await getAllLocalPrinters()).toMatchObject([{ name: 'XP-80' }])
})

// HP is both saved and reported by Windows, yet it is offered once.
test('the printers of Windows are offered until they are saved', async () => {
  const windowsPrinters = [
    { device: 'XP-80', name: 'XP-80', status: 'not_connected' },
    { device, name: 'HP' },
  ]
  const printers = await getAllLocalPrinters()
  const options = printerOptions({
    role: 'receipt',
    choice: null,
    printers,
    service: null,
    staff: [],
    windowsPrinters,
  })
  expect(options.map(({ label }) => label)).toEqual([
    'Web print dialog',
    'XP-80 — Disconnected',
    'HP (Windows native) — Shared printer available',
  ])
})
