import './pin.css'
import { useRef } from 'react'
import { Icon } from '../../ui/controls/Icon'
import { backspace } from '../../ui/controls/icons'
import { useDialogKeys } from '../../ui/layers/useDialogKeys'

export const PIN_LENGTH = 4

const KEYS = ['1', '2', '3', '4', '5', '6', '7', '8', '9', '', '0']

interface PinPadProps {
  label?: string
  pin: string
  onChange: (pin: string) => void
  /** The PIN is being checked. */
  isBusy: boolean
  fault: string
}

/** Takes four digits, from the pad or from the keyboard wherever the focus is in its dialog. */
export function PinPad({ label = 'Enter PIN', pin, onChange, isBusy, fault }: PinPadProps) {
  const pad = useRef<HTMLDivElement>(null)

  function press(key: string) {
    if (isBusy) return
    if (key === 'Backspace') onChange(pin.slice(0, -1))
    else if (pin.length < PIN_LENGTH) onChange(pin + key)
  }

  useDialogKeys(pad, key => {
    const isMeant = /^(\d|Backspace)$/.test(key)
    if (isMeant) press(key)
    return isMeant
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
