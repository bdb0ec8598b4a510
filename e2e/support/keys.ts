import { expect, type Locator } from '@playwright/test'

/** A hand needs longer from the mouse to the keys. Without it the figures of several fields look like one scan. */
const TO_THE_KEYS_MS = 100
/** Nor does a hand press Enter at once: a digit with its Enter is a sticker that was scanned. */
const TO_ENTER_MS = 50
/** Eight quick digits in a figure are a bar code, which no such field takes. */
const LONG_FIGURE = /\d{8}/
const BY_HAND = { delay: 120 }

/**
 * Enters a text as people do: with a click into the field and one key after the other, in place of what stood there.
 * `fill` is quicker, and misses what goes wrong between the keys; it is for what a journey only needs.
 */
export async function typeInto(field: Locator, text: string): Promise<void> {
  await expect(field).toBeEditable()
  await field.click()
  const page = field.page()
  // A figure and a day are typed over by themselves, wherever the click fell.
  const isText = await field.evaluate(input => !input.matches('.ui-input--number input, [inputmode=decimal]'))
  if (isText) await page.keyboard.press('ControlOrMeta+A')
  await page.waitForTimeout(TO_THE_KEYS_MS)
  if (text) await page.keyboard.type(text, !isText && LONG_FIGURE.test(text) ? BY_HAND : undefined)
  else await page.keyboard.press('Backspace')
  await page.waitForTimeout(TO_ENTER_MS)
}
