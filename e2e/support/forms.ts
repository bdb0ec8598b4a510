import type { Locator, Page } from '@playwright/test'
import { typeInto } from './keys'
import { expect } from './test'
import { serverRecords } from './till'

/** A form in a dialog, and the record in which all that was typed into it stands afterwards. */
export interface FormWalk {
  /** What is pressed, from the home page on, before the form can be opened. */
  page: string[]
  open: string[]
  save: string
  /** What shows the new record and is closed again. */
  afterwards?: string[]
  kind: string
  /** The option that is chosen in each list, before anything is typed. */
  chosen?: Record<string, string>
  /** What a field takes, where it is not any text or figure; # makes it another one each time. */
  typed?: Record<string, string>
}

interface Entry {
  label: string
  field: Locator
  text: string
}

const FIELDS =
  'input:is([type=text], [type=tel], [type=email], :not([type])):not([readonly], [role], [aria-hidden]), textarea'
const DAY = /^(\d+)\.(\d+)\.(\d+)$/

export async function press(page: Page, ...names: string[]): Promise<void> {
  for (const name of names)
    await page
      .getByRole('button', { name, exact: true })
      .or(page.getByRole('menuitem', { name, exact: true }))
      .or(page.getByRole('tab', { name, exact: true }))
      .first()
      .click()
}

/** Each field gets a text that stands in no other. */
async function entriesFor(form: Locator, typed: FormWalk['typed'] = {}, round: number): Promise<Entry[]> {
  const entries: Entry[] = []
  for (const field of await form.locator(FIELDS).filter({ visible: true }).all()) {
    const { label, type, inputMode, placeholder, maxLength } = await field.evaluate(
      (input: HTMLInputElement) => ({
        label: input.labels?.[0]?.textContent ?? '',
        type: input.type,
        // A field that takes a minus has the keyboard of letters on a phone.
        inputMode: input.matches('.ui-input--number [inputmode=text]') ? 'decimal' : input.inputMode,
        placeholder: input.placeholder,
        maxLength: input.maxLength > 0 ? input.maxLength : undefined,
      }),
    )
    const number = 10 * (entries.length + 1) + round
    const usual = {
      email: `a${number}@example.lk`,
      tel: `07712345${number}`,
      numeric: `${number}`,
      decimal: `${number}.25`,
    }
    const text =
      typed[label]?.replace('#', `${round}`) ??
      (placeholder === 'dd.mm.yyyy' ? `${10 + entries.length}.11.2026` : undefined) ??
      Reflect.get(usual, type) ??
      Reflect.get(usual, inputMode) ??
      `Text ${number}`
    entries.push({ label, field, text: text.slice(0, maxLength) })
  }
  return entries
}

/** 1,250.50 is the figure 1250.5, and 5.3.2026 the day 05.03.2026. */
const plain = (text: string) =>
  DAY.test(text) ? text.split('.').map(Number).join('.') : String(Number(text.replaceAll(',', '')) || text)

function isIn(record: object, { text }: Entry): boolean {
  const day = DAY.exec(text)
  const stored = day ? `${day[3]}-${day[2]}-${day[1]}` : text
  const values = JSON.stringify(record)
  return values.includes(`"${stored}`) || new RegExp(`:${Number(text)}[,}]`).test(values)
}

/**
 * Enters a record as somebody at the keyboard does: field by field, from the top or from the bottom, with a slip at the
 * first one, and a swipe back on the way. Gives what was not stored as it was typed.
 */
export async function enterRecord(page: Page, walk: FormWalk, round: 1 | 2): Promise<string[]> {
  await press(page, ...walk.open)
  const save = page.locator('[type=submit]').and(page.getByRole('button', { name: walk.save, exact: true }))
  const form = page.getByRole('dialog').filter({ has: save }).last()
  await expect(form).toBeVisible()
  for (const [list, option] of Object.entries(walk.chosen ?? {})) {
    await form.getByRole('combobox', { name: list }).click()
    await page.getByRole('option', { name: option }).first().click()
  }
  const entries = await entriesFor(form, walk.typed, round)
  if (round === 2) entries.reverse()
  if (entries[0]) await typeInto(entries[0].field, '9')
  for (const { field, text } of [...entries.slice(1), ...entries.slice(0, 1)]) await typeInto(field, text)
  await page.goBack()
  await page.getByRole('alertdialog', { name: 'Leave without saving?' }).getByText('Stay').click()
  const changed: string[] = []
  for (const { label, field, text } of entries) {
    const shown = await field.inputValue()
    if (plain(shown) !== plain(text)) changed.push(`${label}: typed ${text}, shows ${shown}`)
  }
  await save.last().click()
  await expect(form).toBeHidden()
  await press(page, ...(walk.afterwards ?? []))
  let missing: string[] = []
  const findMissing = async () => {
    const records = await serverRecords(page, walk.kind)
    const each = records.map(record => entries.filter(entry => !isIn(record, entry)).map(one => one.label))
    missing = each.sort((a, b) => a.length - b.length)[0] ?? ['record']
    return missing
  }
  await expect
    .poll(findMissing)
    .toEqual([])
    .catch(() => {})
  return [...changed, ...missing.map(label => `${label}: not stored as typed`)]
}
