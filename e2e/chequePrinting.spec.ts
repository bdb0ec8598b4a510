/*
 * Tests cheque printing from the page down to the text of the PDF. In the first test an office and
 * a phone share one ledger, and cheques move between waiting, at the printer and printed while
 * either device may be offline or interrupted; the rows on both devices and the status on the
 * server must agree in the end. The second test does without an account: it builds a cheque by
 * hand, moves a field of the layout and prints offline. Small helpers at the top find buttons,
 * fields, cheque rows and questions by their accessible names.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { serverRecords, useService } from './support/till'

const RECORDS = { file: 'e2e/inPage/records.ts', name: 'recordServices' }
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
/**
 * Each cheque is a checkbox whose name starts with its number, such as "1. ", which leaves other
 * checkboxes out of the count.
 */
const rows = (page: Page) => page.getByRole('checkbox', { name: /^\d+\. / })
const answer = (page: Page, question: string, how = 'OK') =>
  page.getByRole('alertdialog', { name: question }).getByRole('button', { name: how, exact: true }).click()

/** Accepts the guide, and gives the text of each page of the PDF that follows. */
async function downloaded(page: Page): Promise<string[]> {
  // The wait for the download starts before the answer that causes it, otherwise a quick download
  // could be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), answer(page, 'Printing Guide:')])
  const pdf = await getDocument({ data: new Uint8Array(await readFile(await download.path())), verbosity: 0 })
    .promise
  const read = async (_: unknown, index: number) => {
    // Pages of a PDF count from 1, the index from 0. Entries without text, such as marks of the
    // content structure, add an empty string.
    const { items } = await (await pdf.getPage(index + 1)).getTextContent()
    return items.map(item => ('str' in item ? item.str : '')).join(' ')
  }
  return Promise.all(Array.from({ length: pdf.numPages }, read))
}

test('the cheques of the ledger are printed once, also before the server knows them', async ({
  newDevice,
}) => {
  test.slow()
  const [office, phone] = [await newDevice(), await newDevice('phone')]
  const { page } = office
  await signIn(phone, await openShop(office))
  const supplier = 'Lanka Soap and Household Goods Distributors (Private) Limited'
  const write = (...cheques: [string, number, string][]) =>
    useService(
      page,
      RECORDS,
      'writeCheques',
      supplier,
      cheques.map(([bank_name, amount, date]) => ({ bank_name, amount, date })),
    )
  await useService(page, RECORDS, 'addAccount', { account_name: 'Current' })
  await useService(page, RECORDS, 'addSupplier', supplier)
  await write(['Sampath Bank', 12_345_678.9, '2090-06-30'], ['Seylan Bank', 500, '2090-07-14'])
  // Both devices must hold both cheques before the office loses its network, since the later steps
  // compare what each of them knows.
  for (const device of [page, phone.page]) {
    await button(device, /^Open Cheque Printing/).click()
    await device.getByText('Transactions', { exact: true }).click()
    await expect(rows(device)).toHaveCount(2, { timeout: 60_000 })
  }

  // A layout of his own follows him to his other device.
  await button(page, 'Edit My Layout').click()
  await button(page, 'Printer Alignment').click()
  await button(page, 'Right').click()
  // Also when he goes on to another bank in place of "Done".
  await Promise.all([page.waitForResponse(/user-settings/), button(page, 'Change Bank').click()])
  await page.getByRole('button', { name: 'Bank', pressed: true }).click()

  await button(page, 'Download (0)').click()
  await answer(page, 'Select one bank before printing.')
  // Without a network the page depends on the service worker. The empty then keeps the
  // registration object from being handed back out of the page.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}))
  office.network.cut()
  // Written offline, so until the network returns only the office knows this third cheque.
  await write(['Sampath Bank', 1000, '2090-07-07'])
  await button(page, /^Sampath Bank 2 ·/).click()
  await button(page, 'Edit print amount').last().click()
  await field(page, 'Print amount').fill('99')
  await button(page, 'Save').click()
  await expect(page.getByText('Print only', { exact: true })).toBeVisible()
  await looksRight(page, 'cheque-batch')
  // Not saved, but shown on the leaf.
  await button(page, 'Edit print amount').last().click()
  await field(page, 'Print amount').fill('999.5')

  // The second cheque is printed with the 999.5 still standing in the open field, not with the
  // saved 99 nor with the 1,000 of the ledger.
  await button(page, 'Download (2)').click()
  await answer(page, 'Warning: this selection uses 2 banks.')
  // Cancelling at the second question must leave both cheques waiting, as the row count after it
  // checks.
  await answer(page, 'Confirm again.', 'Cancel')
  await expect(rows(page)).toHaveCount(2)
  // A double click must start one run only: each question is answered once, and one PDF with two
  // pages follows.
  await button(page, 'Download (2)').dblclick()
  await answer(page, 'Warning: this selection uses 2 banks.')
  await answer(page, 'Confirm again.')
  expect(await downloaded(page)).toEqual([
    expect.stringMatching(/Twelve Million.*12,345,678\.90/),
    expect.stringMatching(/Nine Hundred Ninety-Nine Rupees.*999\.50/),
  ])
  await expect(rows(page)).toHaveCount(1)
  await expect(rows(page)).toHaveAccessibleName(/Seylan Bank/)
  // The phone hasn't heard of the printing yet and still lists the two cheques it knew.
  await expect(rows(phone.page)).toHaveCount(2)

  office.network.restore()
  await expect(rows(phone.page)).toHaveCount(1, { timeout: 60_000 })
  // The status changes but the amount doesn't: the ledger keeps 1000 although 999.50 was printed.
  // The lines are sorted as text, which puts 1000 and 12345678.9 before 500.
  const told = async () =>
    (await serverRecords(page, 'transactions')).map(row => `${row.amount} ${row.cheque_print_status}`).sort()
  await expect
    .poll(told, { timeout: 60_000 })
    .toEqual(['1000 printed', '12345678.9 printed', '500 ready_to_print'])

  // What is at the printer of one device waits on none, and after a crash that device asks what came of it.
  await phone.page.evaluate(() =>
    Object.defineProperties(navigator, {
      userAgent: { value: 'Android' },
      canShare: { value: () => true },
      share: { value: async () => {} },
    }),
  )
  // The navigator was replaced above so that sharing is possible and succeeds at once. No real
  // print or share window opens, and the app goes straight on to ask about the result.
  await rows(phone.page).check()
  await button(phone.page, 'Print Batch').click()
  await answer(phone.page, 'Printing Guide:')
  const isPrinted = phone.page.getByRole('alertdialog', { name: 'Was the cheque printed?' })
  await expect(isPrinted).toBeVisible()
  await expect(page.getByText('No cheque of the ledger is waiting')).toBeVisible()
  // Reloading with the question open plays the crash. The question must come back from what was
  // stored, and the answer "Not printed" returns the cheque to both devices.
  await phone.page.reload()
  await button(phone.page, /^Open Cheque Printing/).click()
  await answer(phone.page, 'Was the cheque printed?', 'Not printed')
  for (const device of [page, phone.page]) await expect(rows(device)).toHaveCount(1)

  // While a question stands open here without a network, the last cheque is written by hand elsewhere.
  await rows(page).check()
  await expect(page.getByRole('figure')).toHaveAccessibleName('Cheque of Seylan Bank')
  // This opens the guide and leaves it unanswered. The network is cut after that, so the office
  // can't learn what the phone does next.
  await button(page, 'Download Batch').click()
  office.network.cut()
  await rows(phone.page).check()
  await button(phone.page, 'Marked as printed (1)').click()
  await answer(phone.page, 'Mark 1 cheque as printed?', 'Mark as printed')
  await expect(phone.page.getByText('No cheque of the ledger is waiting')).toBeVisible()
  // The phone's mark must be on the server before the office comes back, or the office would find
  // the cheque still free.
  await expect
    .poll(async () => (await serverRecords(phone.page, 'transactions')).map(row => row.cheque_print_status))
    .not.toContain('ready_to_print')
  office.network.restore()
  // Answered directly and not through downloaded, since no file may follow: the cheque is checked
  // again after the guide, and the office is told that it has changed.
  await answer(page, 'Printing Guide:')
  await expect(page.getByText(/printed or changed meanwhile/)).toBeVisible()
  await expect(page.getByText('No cheque of the ledger is waiting')).toBeVisible()
  await button(page, 'Download').click()
  await expect(page.getByText('Batch is empty')).toBeVisible()

  await button(page, 'History').click()
  await looksRight(page, 'cheque-history')
  // Two rows return, the size of the batch that the office printed.
  await button(page, 'Recall Batch').click()
  await expect(rows(page)).toHaveCount(2)

  await phone.page.reload()
  await button(phone.page, /^Open Cheque Printing/).click()
  await button(phone.page, 'Change Bank').click()
  await looksRight(phone.page, 'cheque-banks')
  await button(phone.page, 'Bank of Ceylon (BOC)').click()
  await expect(phone.page.getByText(/^Custom layout active/)).toBeVisible()
})

test('a guest fits a layout and prints without an account or a network', async ({ newDevice }) => {
  test.slow()
  const { page, network } = await newDevice()
  // Collects the address of each request that carries an authorization header. It listens from
  // before the first page load, and the list must still be empty at the end.
  const tokens: string[] = []
  page.on('request', request => request.headers().authorization && tokens.push(request.url()))
  await page.goto('/app/')
  await button(page, 'Open cheque printing').click()
  await expect(page.getByRole('heading', { name: 'Bank of Ceylon (BOC)' })).toBeVisible()
  await looksRight(page, 'cheque-guest')
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))

  network.cut()
  await page.reload()
  await button(page, 'Open cheque printing').click()
  await expect(page.getByRole('alert').filter({ hasText: 'Bank templates are unavailable.' })).toBeVisible()
  await button(page, 'Custom Bank').click()
  // A name full of markup has to appear as plain text in the row, on the leaf and in the PDF. It
  // contains no character with a special meaning in a regular expression, so it can be used as a
  // pattern below.
  const payee = '<img src=x> & <b>Sons</b>'
  await field(page, 'Payee Name').fill(payee)
  await typeInto(field(page, 'Amount'), '1234.5')
  // Going back with filled fields must ask first. Staying keeps them, and the cheque is added from
  // them next.
  await page.goBack()
  await page.getByRole('alertdialog', { name: 'Leave without saving?' }).getByText('Stay').click()
  // Held down, Enter adds one cheque.
  await button(page, '+ Add cheque').focus()
  await page.keyboard.down('Enter')
  // A second down without an up in between is sent as a repeat of the held key.
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await expect(rows(page)).toHaveAccessibleName(new RegExp(payee))
  await button(page, 'Edit row').click()
  await field(page, 'Amount').fill('1500')
  await button(page, 'Done').click()
  await expect(rows(page)).toHaveAccessibleName(/1,500\.00/)
  await expect(field(page, 'Amount')).toHaveValue('')
  await field(page, 'Payee Name').fill(payee)

  await button(page, 'Edit My Layout').click()
  const leaf = page.getByRole('figure')
  await leaf.getByRole('button', { name: payee }).hover()
  await page.mouse.down()
  const box = await leaf.boundingBox()
  // The payee is dragged past the upper left corner of the leaf. The x:0.5 expected later shows
  // that it stopped at the edge: had it gone beyond, Left and Right would have cancelled each
  // other out and left x below zero.
  await page.mouse.move((box?.x ?? 0) - 10, (box?.y ?? 0) - 10, { steps: 3 })
  await page.mouse.up()
  await button(page, 'Left').click()
  await button(page, 'Right').click()
  await field(page, 'Y mm').fill('25')
  await looksRight(page, 'cheque-editor')
  await button(page, 'Done').last().click()

  // Leaving for the sign-in page and coming back shows that the layout was kept on the device, as
  // there is neither an account nor a network to fetch it from.
  await button(page, 'Back to sign in').click()
  await button(page, 'Open cheque printing').click()
  await button(page, 'Custom Bank').click()
  await button(page, 'Edit My Layout').click()
  await expect(button(page, 'Payee x:0.5 y:25 · 13pt')).toBeVisible()
  await button(page, 'Download Batch').click()
  expect(await downloaded(page)).toEqual([expect.stringContaining(payee)])
  expect(tokens).toEqual([])
})
