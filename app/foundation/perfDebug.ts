import { readSetting } from './settingsStore'

const isOn = (value: string | null) => value === '1' || value === 'true'

/** A developer asks for timings: `?perfDebug=1`, or the device's own setting for all app slots. */
export function isRuntimePerfDebugEnabled(): boolean {
  if (typeof window === 'undefined') return false
  return (
    isOn(readSetting('tavro_runtime_perf')) || isOn(new URLSearchParams(location.search).get('perfDebug'))
  )
}

export const perfNow = () => performance.now()

const MOST_RECORDS = 500

/** Prints how long something took since `startedAt` (from `perfNow`) and keeps it for whoever looks at the page later. */
export function logPerfDebug(label: string, startedAt: number, extra: object = {}): void {
  if (!isRuntimePerfDebugEnabled()) return
  const ms = Math.max(0, Math.round((perfNow() - startedAt) * 10) / 10)
  const record = { label, ms, at: new Date().toISOString(), ...extra }
  console.log('[PerfDebug]', record)
  const kept: unknown = Reflect.get(window, '__TAVRO_PERF_LOGS__')
  const records = [...(Array.isArray(kept) ? kept : []), record].slice(-MOST_RECORDS)
  Reflect.set(window, '__TAVRO_PERF_LOGS__', records)
}
