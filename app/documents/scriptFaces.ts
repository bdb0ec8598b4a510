import sinhala from '@fontsource/noto-sans-sinhala/files/noto-sans-sinhala-sinhala-400-normal.woff2?inline'
import sinhalaBold from '@fontsource/noto-sans-sinhala/files/noto-sans-sinhala-sinhala-700-normal.woff2?inline'
import tamil from '@fontsource/noto-sans-tamil/files/noto-sans-tamil-tamil-400-normal.woff2?inline'
import tamilBold from '@fontsource/noto-sans-tamil/files/noto-sans-tamil-tamil-700-normal.woff2?inline'

const faces = (family: string, range: string, ...files: [regular: string, bold: string]) =>
  files
    .map(
      (file, isBold) =>
        `@font-face{font-family:"${family}";font-weight:${isBold ? 700 : 400};src:url(${file});unicode-range:${range}}`,
    )
    .join('')

/** The files lie in the page itself: a shell prints it far from ours, and must get the letters that were measured. */
export const SCRIPT_FACES =
  faces('Tavro Sinhala', 'U+0D80-0DFF,U+200C-200D', sinhala, sinhalaBold) +
  faces('Tavro Tamil', 'U+0B80-0BFF', tamil, tamilBold)
