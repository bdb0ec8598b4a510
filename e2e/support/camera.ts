/*
 * Draws each code as a still picture, repeats it for two seconds of film and tells Chromium to
 * read its camera from that film. `cameraArguments` takes one finished frame per sight from
 * `frameOf`, which paints the dark and light modules that `modulesOf` gives it.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import codes from 'bwip-js/node'

/** A code that is held before the camera, by its name in bwip-js. */
export type Sight = { code: 'ean13' | 'code128' | 'qrcode'; text: string }

const [WIDTH, HEIGHT] = [640, 480]
const FRAMES_PER_SECOND = 5
const SECONDS_IN_SIGHT = 2
const [INK, PAPER, NO_COLOUR] = [40, 215, 128]

/** Makes Chromium play a film as its camera, and allow it without asking. */
export async function cameraArguments(sights: readonly Sight[], folder: string): Promise<string[]> {
  const film = join(folder, 'camera.y4m')
  const frames = sights.flatMap(sight => Array(FRAMES_PER_SECOND * SECONDS_IN_SIGHT).fill(frameOf(sight)))
  await writeFile(film, [
    `YUV4MPEG2 W${WIDTH} H${HEIGHT} F${FRAMES_PER_SECOND}:1 Ip A1:1 C420jpeg\n`,
    ...frames,
  ])
  return [
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    `--use-file-for-fake-video-capture=${film}`,
  ]
}

function frameOf(sight: Sight): Buffer {
  const rows = modulesOf(sight)
  const columns = rows[0]?.length ?? 1
  // Whole pixels keep the modules equally wide: 95 columns and 50 rows give floor(min(4.2, 6)) =
  // 4, so the code is 380 wide and begins at x = 130.
  const size = Math.floor(Math.min(400 / columns, 300 / rows.length))
  const [left, top] = [(WIDTH - columns * size) / 2, (HEIGHT - rows.length * size) / 2]
  const light = Buffer.alloc(WIDTH * HEIGHT).map((_, at) => {
    const [x, y] = [(at % WIDTH) - left, Math.floor(at / WIDTH) - top]
    // Beside the code the index is negative or too large, finds nothing and gives paper, which is
    // the quiet margin a reader needs.
    return rows[Math.floor(y / size)]?.[Math.floor(x / size)] ? INK : PAPER
  })
  // In 4:2:0 each of the two colour planes has a quarter of the pixels, together half.
  return Buffer.concat([Buffer.from('FRAME\n'), light, Buffer.alloc((WIDTH * HEIGHT) / 2, NO_COLOUR)])
}

/** Rows of 1 for dark and 0 for light. */
function modulesOf({ code, text }: Sight): number[][] {
  const [symbol] = codes.raw({ bcid: code, text })
  if (!symbol) return []
  // Widths alternate between bar and space, bar first: [2, 1] becomes 1, 1, 0, and this row is
  // repeated 50 times.
  if ('sbs' in symbol)
    return Array(50).fill(symbol.sbs.flatMap((width, index) => Array(width).fill(1 - (index % 2))))
  return Array.from({ length: symbol.pixy }, (_, row) =>
    symbol.pixs.slice(row * symbol.pixx, (row + 1) * symbol.pixx),
  )
}
