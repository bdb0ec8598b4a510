import { useEffect, useEffectEvent } from 'react'
import { isEmployeeQrCode } from '../../../common/staff/cardCodes'

const LONGEST_GAP_MS = 120
const SILENCE_MS = 90

interface Reader {
  take: (code: string) => void
  /** Reads also while a field has the focus, and before every other reader: a card that approves clocks nobody. */
  isApproval: boolean
}

const readers: Reader[] = []
const currentReader = () => readers.findLast(({ isApproval }) => isApproval) ?? readers.at(-1)
let typed = ''
let lastKeyAt = 0
let timer: ReturnType<typeof setTimeout> | undefined

const isInField = () => document.activeElement?.matches('input, textarea, select, [contenteditable]') ?? false

/** True when the keys that were held back were a card's. */
function finish(): boolean {
  const text = typed
  typed = ''
  clearTimeout(timer)
  const isCard = isEmployeeQrCode(text.trim())
  if (isCard) currentReader()?.take(text.trim())
  // A password may hold an "&" too. Nothing else types into a field the way that a key does.
  else if (text && isInField()) document.execCommand('insertText', false, text)
  return isCard
}

function onKey(event: KeyboardEvent): void {
  const reader = currentReader()
  if (!reader || event.ctrlKey || event.altKey || event.metaKey) return
  if (isInField() && !reader.isApproval) return
  if (typed && event.timeStamp - lastKeyAt > LONGEST_GAP_MS) finish()
  lastKeyAt = event.timeStamp
  if (event.key === 'Enter') {
    if (!typed || (!finish() && isInField())) return
  } else if (event.key?.length === 1 && (typed || event.key === '&')) {
    typed += event.key
    clearTimeout(timer)
    // Outside a field half a code waits for its rest: a busy window hands keys over late, with their true times.
    if (isEmployeeQrCode(typed)) timer = setTimeout(finish, SILENCE_MS)
    else if (isInField()) timer = setTimeout(finish, LONGEST_GAP_MS)
  } else return
  event.preventDefault()
  event.stopImmediatePropagation()
}

// At once, and not with the first reader: it must come before the listeners of every screen.
addEventListener('keydown', onKey, true)

/** Hears the ID cards that a hand scanner types. Their keys reach nothing else. */
export function useEmployeeQrScanner(onScan: (code: string) => unknown, { isApproval = false } = {}): void {
  const take = useEffectEvent(onScan)
  useEffect(() => {
    const reader: Reader = { take: code => take(code), isApproval }
    readers.push(reader)
    return () => void readers.splice(readers.indexOf(reader), 1)
  }, [isApproval])
}
