const SMALLEST_NAME_PX = 12
const SMALLEST_FIT = 0.25

const within = (parent: ParentNode, selector: string) => [...parent.querySelectorAll<HTMLElement>(selector)]
const sizeOf = (element: HTMLElement) => Number.parseFloat(getComputedStyle(element).fontSize)
const isTooWide = (element: HTMLElement) => element.scrollWidth > element.clientWidth
const limit = (element: HTMLElement, px: number) => element.style.setProperty('--most', `${px}px`)

/** A word is broken only when no readable size keeps it whole. */
function fitName(name: HTMLElement): void {
  for (let size = sizeOf(name) - 2; isTooWide(name) && size >= SMALLEST_NAME_PX; size -= 2) limit(name, size)
  name.style.overflowWrap = 'anywhere'
}

/** Small letters and fixed gaps do not shrink in proportion, so one step may fall short. */
function fitLine(line: HTMLElement): void {
  for (let step = 0; step < 12 && isTooWide(line); step++)
    limit(line, (sizeOf(line) * line.clientWidth * 0.99) / line.scrollWidth)
}

/** Else a long name and street would push the phone and the box number off the card. */
function fitCard(card: HTMLElement): void {
  for (let fit = 0.95; card.scrollHeight > card.clientHeight && fit >= SMALLEST_FIT; fit -= 0.05)
    card.style.setProperty('--fit', fit.toFixed(2))
}

function fitNote(copy: HTMLElement): void {
  const half = copy.parentElement
  if (!half) return
  const room = half.clientHeight - 2 * Number.parseFloat(getComputedStyle(half).paddingTop)
  if (room > 0 && copy.offsetHeight > room) copy.style.transform = `scale(${room / copy.offsetHeight})`
}

const FITTINGS: [selector: string, fit: (element: HTMLElement) => void][] = [
  ['.shop', fitName],
  ['.to-city, .tel, .amount, .one-line', fitLine],
  ['.card', fitCard],
  ['.sum-copy', fitNote],
]
const FITTED = FITTINGS.map(([selector]) => selector).join()

/** Makes the texts of a drawn sheet small enough for their cells. Done from outside, so that sheets need no script. */
export async function fitTexts(sheet: Element): Promise<void> {
  // Fonts are asked for by the first layout.
  sheet.getBoundingClientRect()
  await sheet.ownerDocument.fonts.ready
  const frames = within(sheet, '.frame')
  const models = new Map(frames.map(frame => [frame.dataset.shape, frame]))
  for (const model of models.values())
    for (const [selector, fit] of FITTINGS) for (const element of within(model, selector)) fit(element)
  for (const frame of frames) {
    const fitted = within(models.get(frame.dataset.shape) ?? frame, FITTED)
    for (const [place, element] of within(frame, FITTED).entries())
      element.style.cssText = fitted[place]?.style.cssText ?? ''
  }
}
