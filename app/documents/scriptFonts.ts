/**
 * The letters of Sinhala and Tamil come with the application: a device without such fonts would draw and print boxes.
 * Whatever is drawn for paper names them behind its own font.
 */
export const OUR_SCRIPTS = "'Noto Sans Sinhala','Noto Sans Tamil'"

/**
 * The same for HTML that `withScripts` completes, which names them before its own font: behind one, browsers keep the
 * boxes that they laid out while these were loading. They have no other letters, whatever the device has.
 */
export const PAGE_SCRIPTS = "'Tavro Sinhala','Tavro Tamil'"

/** On a line that hangs, the customer gets the paper without them. */
const PATIENCE_MS = 2_000

/** A canvas does not wait for a font. One that cannot be had leaves the letters to those of the device. */
export const loadScripts = () =>
  Promise.race([
    Promise.allSettled(
      ['normal', 'bold'].map(weight => document.fonts.load(`${weight} 1em ${OUR_SCRIPTS}`, 'අஅ')),
    ),
    new Promise(resolve => setTimeout(resolve, PATIENCE_MS)),
  ])

const OUR_LETTERS = /[\u0B80-\u0BFF\u0D80-\u0DFF]/

/** For HTML that is printed or drawn outside our own page, and sees none of its fonts: brings those that it needs. */
export async function withScripts(html: string): Promise<string> {
  if (!OUR_LETTERS.test(html) || html.includes('@font-face')) return html
  const { SCRIPT_FACES } = await import('./scriptFaces')
  return `${html}<style>${SCRIPT_FACES}</style>`
}
