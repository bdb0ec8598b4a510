/*
 * Offers the two performance modes as toggle buttons and hands the chosen one to
 * setDevicePerfMode. The mode is read anew on each render instead of being kept in state, so the
 * stored setting stays the one source.
 */
import { useState } from 'react'
import { type DevicePerfMode, getDevicePerfMode, setDevicePerfMode } from '../../foundation/performance'

const MODES: [DevicePerfMode, string][] = [
  ['low', 'Low end'],
  ['high', 'High end'],
]

/** A weak device is spared effects and long lists. */
export function DeviceMode() {
  // Goes to true and never back here: both buttons stay locked until the reload replaces the page.
  const [isReloading, setReloading] = useState(false)
  const current = getDevicePerfMode()
  return (
    <fieldset className="device-mode" aria-label="Device performance mode" disabled={isReloading}>
      <span>Device mode</span>
      <div className="device-mode__choice">
        {MODES.map(([mode, label]) => (
          <button
            key={mode}
            type="button"
            aria-pressed={mode === current}
            onClick={() => {
              // Pressing the active mode must not lock the control.
              if (mode === current) return
              setReloading(true)
              setDevicePerfMode(mode)
            }}
          >
            {label}
          </button>
        ))}
      </div>
      <small>{isReloading ? 'Reloading…' : 'Switching reloads the app'}</small>
    </fieldset>
  )
}
