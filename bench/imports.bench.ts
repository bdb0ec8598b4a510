/*
 * Times the reading of a load list of the largest size against merely unzipping the same file and
 * parsing its XML. While the real reader works, a short timer records the longest time the page
 * could not answer. The first reading is timed apart from the repeated ones, since it runs before
 * anything is warm.
 */
import { strFromU8, unzipSync, zipSync } from 'fflate'
import { SaxesParser } from 'saxes'
import { test } from 'vitest'
import { parseLoadListWorkbook, prepareReading } from '../app/backoffice/imports/workbook/workbookJobs'
import { addPhoto, supplierWorkbook } from '../common/imports/workbook/testing'
import { compare } from './compare'

/** With its header, as many rows as a sheet may have. */
async function largestList() {
  const items = Array.from({ length: 4999 }, (_, row) => ({
    ...Object.fromEntries([...'EFGIJKLMNOPQR'].map((column, place) => [column, row + place / 8])),
    B: `ITEM-${row}`,
    D: `Stainless steel kettle, size ${row}`,
    S: 'P/CBM',
  }))
  const parts = unzipSync(
    await supplierWorkbook(items, sheet => {
      // Rows 2, 12, 22 up to 4992 get a photo, which makes 500.
      for (let row = 2; row <= 5000; row += 10) addPhoto(sheet, row)
    }),
  )
  // Random bytes hardly compress, so the photos give the file a realistic weight. Only their size
  // matters here, as they are no longer valid pictures.
  for (const path of Object.keys(parts))
    if (path.endsWith('.png')) parts[path] = crypto.getRandomValues(new Uint8Array(40_000))
  return zipSync(parts)
}

test('a long load list is read while the page answers', async () => {
  const bytes = await largestList()
  let longestPauseMs = 0

  async function ours() {
    let lastTick = performance.now()
    const tick = () => {
      longestPauseMs = Math.max(longestPauseMs, performance.now() - lastTick)
      lastTick = performance.now()
    }
    const ticking = setInterval(tick, 4)
    await parseLoadListWorkbook(bytes)
    // One last tick by hand counts a pause that lasted until the reading ended.
    tick()
    clearInterval(ticking)
  }
  async function bare() {
    for (const part of Object.values(unzipSync(bytes, { filter: ({ name }) => /\.(xml|rels)$/.test(name) })))
      new SaxesParser().write(strFromU8(part)).close()
  }

  async function timeOf(work: () => Promise<void>) {
    const start = performance.now()
    await work()
    return performance.now() - start
  }
  // Staff mostly read a list once: the import page is open, they look for the file, and nothing was read before.
  prepareReading()
  // Leaves time for the preparation, which is not awaited, before the first reading is timed.
  await new Promise(resolve => setTimeout(resolve, 2000))
  const first = await timeOf(ours)
  await compare('Reading 5,000 rows with 500 photos again', { ours, bare }, 7)
  const bareTimes = [await timeOf(bare), await timeOf(bare), await timeOf(bare)].sort((a, b) => a - b)
  const usual = bareTimes[1] ?? 0
  console.log(`The first reading: ${(first / usual).toPrecision(3)} × bare (${first.toFixed(0)} ms)`)
  console.log(`The page's longest pause meanwhile: ${longestPauseMs.toFixed(0)} ms`)
})
