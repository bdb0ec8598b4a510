import { strFromU8, unzipSync, zipSync } from 'fflate'
import { SaxesParser } from 'saxes'
import { test } from 'vitest'
import { parseLoadListWorkbook } from '../app/backoffice/imports/shared/workbookJobs'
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
      for (let row = 2; row <= 5000; row += 10) addPhoto(sheet, row)
    }),
  )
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
    tick()
    clearInterval(ticking)
  }
  async function bare() {
    for (const part of Object.values(unzipSync(bytes, { filter: ({ name }) => /\.(xml|rels)$/.test(name) })))
      new SaxesParser().write(strFromU8(part)).close()
  }

  const start = performance.now()
  await ours()
  console.log(`The first reading, which starts the worker: ${(performance.now() - start).toFixed(0)} ms`)
  await compare('Reading 5,000 rows with 500 photos', { ours, bare }, 7)
  console.log(`The page's longest pause meanwhile: ${longestPauseMs.toFixed(0)} ms`)
})
