export const LINE_HEIGHT = 1.15

const MEASURED_AT = 100
/** For the spacing of letters, and what a printer rounds. */
const SPARE = 1.07

let ruler: CanvasRenderingContext2D | null = null

/** In parts of the text's size. Measured, since not every device has the fonts that are asked for. */
function widthOf(text: string, weight: number, family: string): number {
  ruler ??= document.createElement('canvas').getContext('2d')
  if (!ruler) return text.length
  ruler.font = `${weight} ${MEASURED_AT}px ${family}`
  return (ruler.measureText(text).width / MEASURED_AT) * SPARE
}

function countLines(words: readonly number[], blank: number, room: number): number {
  if (words.some(word => word > room)) return Number.POSITIVE_INFINITY
  let [lines, used] = [1, -blank]
  for (const word of words) {
    used += blank + word
    if (used > room) [lines, used] = [lines + 1, word]
  }
  return lines
}

interface TextBox {
  width: number
  height: number
  size: number
  weight: number
  family: string
  isOneLine: boolean
}

/** The size at which a text is whole in its box: an amount or a code that is cut off would be another one. */
export function fittingSize(
  text: string,
  { width, height, size: wanted, weight, family, isOneLine }: TextBox,
): number {
  const words = (isOneLine ? [text] : text.split(' ')).map(word => widthOf(word, weight, family))
  const blank = widthOf(' ', weight, family)
  let size = wanted
  while (countLines(words, blank, width / size) > Math.max(1, Math.floor(height / (size * LINE_HEIGHT))))
    size *= 0.97
  return size
}
