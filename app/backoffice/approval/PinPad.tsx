import './pin.css'
import { useEffect, useRef, useState } from 'react'
import { createScannerKeys } from '../../foundation/scannerKeys'
import { Icon } from '../../ui/controls/Icon'
import { backspace } from '../../ui/controls/icons'
import { useDialogKeys } from '../../ui/layers/useDialogKeys'

const PIN_LENGTH = 4
/** No hand types more than a PIN at this pace. */
const SCANNER_GAP_MS = 100
/** Whoever goes on typing without a pause has not read yet that the PIN was refused. */
const READS_AFTER_MS = 600
const ABANDONED_AFTER_MS = 2000

const KEYS = ['1', '2', '3', '4', '5', '6', '7', '8', '9', '', '0']

interface PinPadProps {
  label?: string
  /** All digits are there. The pad is empty again when the promise ends. */
  onEnter: (pin: string) => Promise<unknown>
  /** The PIN is being checked. */
  isBusy: boolean
  fault: string
}

/** Takes four digits, from the pad or from the keyboard wherever the focus is in its dialog. */
export function PinPad({ label = 'Enter PIN', onEnter, isBusy, fault }: PinPadProps) {
  const pad = useRef<HTMLDivElement>(null)
  const [pin, setPin] = useState('')
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const [scanner] = useState(createScannerKeys)
  const last = useRef({ at: Number.NEGATIVE_INFINITY, typedFast: 0, wasEntered: false })
  useEffect(() => () => clearTimeout(timer.current), [])

  function change(next: string, wait = 0) {
    clearTimeout(timer.current)
    setPin(next)
    last.current.wasEntered = next.length === PIN_LENGTH
    if (last.current.wasEntered) timer.current = setTimeout(() => onEnter(next).then(() => setPin('')), wait)
    else if (next) timer.current = setTimeout(setPin, ABANDONED_AFTER_MS, '')
  }

  function press(key: string, wait = 0) {
    if (isBusy) return
    if (key === 'Backspace') change(pin.slice(0, -1))
    else if (pin.length < PIN_LENGTH) change(pin + key, wait)
  }

  useDialogKeys(pad, (key, at) => {
    if (key === 'Backspace') {
      last.current.at = Number.NEGATIVE_INFINITY
      press(key)
      return true
    }
    const gap = at - last.current.at
    if (key === 'Enter') {
      const isScan = scanner.end(at) !== null
      // That of a short sticker has as many digits as a PIN, or fewer.
      if ((isScan || (pin && pin.length < PIN_LENGTH)) && !isBusy) change('')
      // The scanner's Enter would press whatever has the focus.
      return isScan || (gap < SCANNER_GAP_MS && last.current.typedFast > PIN_LENGTH)
    }
    if (!/^\d$/.test(key)) return false
    scanner.add(key, at)
    last.current.at = at
    last.current.typedFast = gap < SCANNER_GAP_MS ? last.current.typedFast + 1 : 1
    const isTypedOn = last.current.wasEntered && gap < READS_AFTER_MS
    // The code of some goods is no try.
    if (last.current.typedFast > PIN_LENGTH && !isBusy) change('')
    else if (!isTypedOn) press(key, SCANNER_GAP_MS)
    return true
  })

  return (
    <div ref={pad} className="mx-auto grid w-full max-w-72 gap-3 text-center">
      <span className="text-muted text-sm">{label}</span>
      <div
        className="flex justify-center gap-4"
        role="img"
        aria-label={`${pin.length} of ${PIN_LENGTH} digits`}
      >
        {Array.from({ length: PIN_LENGTH }, (_, index) => (
          <i
            key={index}
            data-filled={index < pin.length}
            className="size-3.5 rounded-full border-2 border-muted data-[filled=true]:border-accent data-[filled=true]:bg-accent"
          />
        ))}
      </div>
      <p className="grid min-h-10 place-items-center text-sm leading-tight" role="status">
        {fault ? <span className="text-bad">{fault}</span> : isBusy && <span>Verifying…</span>}
      </p>
      <div className="grid grid-cols-3 gap-2">
        {KEYS.map(key =>
          key ? (
            <button key={key} type="button" className="pin-key" disabled={isBusy} onClick={() => press(key)}>
              {key}
            </button>
          ) : (
            <span key="none" />
          ),
        )}
        <button
          type="button"
          className="pin-key"
          aria-label="Delete the last digit"
          disabled={isBusy || !pin}
          onClick={() => press('Backspace')}
        >
          <Icon of={backspace} size={22} />
        </button>
      </div>
    </div>
  )
}
