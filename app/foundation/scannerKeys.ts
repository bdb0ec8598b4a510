import { SHORTEST_GOODS_CODE } from '../../common/products/scannedCode'

/** A scanner waits less than this between two characters; no hand types a whole code that fast. */
export const SCANNER_GAP_MS = 50
/** Not even two fingers press two keys so soon after each other. */
export const NO_HAND_GAP_MS = 20
/** A slow one waits up to this for a digit. A hand may type a name so fast, but never so many digits. */
export const SLOW_SCANNER_GAP_MS = 65
/** No hand types so many digits as a code has at this pace. */
export const SLOWEST_SCANNER_GAP_MS = 100
/** A busy device or a weak radio link holds a scanner up in the middle of a code. A hand needs longer to begin a scan. */
export const LONGEST_SCANNER_PAUSE_MS = 500
/** Some scanners send Enter twice, so soon after each other. The second one means nothing. */
export const SECOND_ENTER_MS = 200
const SHORTEST_CODE = 4

/** Tells the codes of a scanner from what a hand types, by the times at which the keys went down. */
export function createScannerKeys() {
  let run = ''
  /** The last ones in a row, at the pace of a slow scanner. */
  let digits = ''
  /** With what came right before the run, which may belong to it: scanners pause. */
  let burst = ''
  /** The scanner has sent a part of it by then, perhaps all but the last characters. */
  let isScanned = false
  let ended = ''
  let wasAtOnce = false
  let lastAt = Number.NEGATIVE_INFINITY

  return {
    /** A character went down. */
    add(key: string, at: number): void {
      const gap = at - lastAt
      const goesOn = gap < LONGEST_SCANNER_PAUSE_MS
      burst = goesOn ? burst + key : key
      run = gap < SCANNER_GAP_MS ? run + key : key
      digits = /\d/.test(key) ? (gap < SLOW_SCANNER_GAP_MS ? digits : '') + key : ''
      isScanned = (goesOn && isScanned) || run.length >= SHORTEST_CODE
      lastAt = at
    },
    /** Enter went down: the characters that came at a scanner's speed up to it, if they can be a code. */
    end(at: number): string | null {
      const gap = at - lastAt
      const isSlowCode = digits.length >= SHORTEST_GOODS_CODE && gap < SLOW_SCANNER_GAP_MS
      const isCode = isSlowCode || (isScanned && gap < SCANNER_GAP_MS)
      const last = isSlowCode && digits.length > run.length ? digits : run
      const code = last.length >= SHORTEST_CODE ? last : burst
      ended = burst
      // Between a single digit and Enter a second finger is nearly as quick.
      wasAtOnce = run === burst && gap < (burst.length > 1 ? SCANNER_GAP_MS : NO_HAND_GAP_MS)
      run = digits = burst = ''
      isScanned = false
      lastAt = at
      return isCode ? code : null
    },
    /** What ended last, with all that came before a pause of the scanner. */
    withPauses: () => ended,
    /** Whether all of that came at a scanner's speed, however short it was. */
    cameAtOnce: () => wasAtOnce,
    /** So many keys came so fast that no hand has typed them. */
    isScanning: () => run.length >= SHORTEST_CODE,
  }
}
