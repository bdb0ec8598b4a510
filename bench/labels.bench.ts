/*
 * Times the making of 1,000 label pictures, and watches how long an urgent task would wait
 * meanwhile. The first run stands apart because it also has to load its fonts. Later runs are
 * compared with plain drawing of the same names and prices on one small canvas.
 */
import '../app/ui/ui.css'
import { test } from 'vitest'
import { createSurface } from '../app/printing/labels/engine/paint/surface'
import { buildV2LabelQueue } from '../app/printing/labels/engine/queue'
import { renderLabels } from '../app/printing/labels/engine/renderLabels'
import { createDefaultTemplateV2 } from '../common/labels/factories'
import { compare } from './compare'

/**
 * 100 products with 10 stickers each make the 1,000 labels. The names take turns in Latin, Sinhala
 * and Tamil script, so that text in all three is drawn.
 */
const products = Array.from({ length: 100 }, (_, id) => ({
  id,
  product_name: `${['Lemon Soap', 'මිරිස් කුඩු', 'மிளகாய்த் தூள்'][id % 3]} ${id}`,
  item_code: `ITM-${id}`,
  selling_price: 100 + id,
  sticker_count: 10,
}))

const ours = () => renderLabels(buildV2LabelQueue(products, [createDefaultTemplateV2()]), 'Perera Stores')

/** Each product's name and price drawn once and read back, in one go. */
async function bare() {
  const context = createSurface({ width: 248, height: 136 })
  context.font = '20px "Noto Sans Sinhala", "Noto Sans Tamil", "Tavro Arial"'
  for (const { product_name, selling_price } of products) {
    context.clearRect(0, 0, 248, 136)
    context.fillText(`${product_name} ${selling_price}`, 8, 24)
    // Reading the pixels back forces the drawing to be carried out within the measured time.
    context.getImageData(0, 0, 248, 136)
  }
}

test('the labels of a delivery are ready as pictures while the page still answers', async () => {
  const ticks = [performance.now()]
  let isRunning = true
  // As urgent as a key: a plain timer has to wait until work that only yields is over.
  const tick = () => {
    if (!isRunning) return
    ticks.push(performance.now())
    void scheduler.postTask(tick, { priority: 'user-blocking', delay: 1 })
  }
  tick()
  const { zpl } = await ours()
  isRunning = false
  ticks.push(performance.now())
  // Turns moments into gaps: ticks at 0, 5 and 30 give waits of 5 and 25, so a total of 30 and a
  // longest wait of 25.
  const waits = ticks.slice(1).map((tick, index) => tick - (ticks[index] ?? 0))
  const total = waits.reduce((sum, wait) => sum + wait)
  console.log(
    `1,000 labels of 100 products, first run with its fonts: ${total.toFixed(0)} ms, ${(zpl.length / 1e6).toFixed(1)} MB; a key waits at most ${Math.max(...waits).toFixed(0)} ms`,
  )
  await compare('1,000 labels of 100 products as pictures', { ours, bare }, 5)
})
