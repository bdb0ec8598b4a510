import { readSetting } from './settingsStore'

const isOn = (value: string | null) => value === '1' || value === 'true'

/** A developer asks for timings: `?perfDebug=1`, or the device's own setting for all app slots. */
export function isRuntimePerfDebugEnabled(): boolean {
  if (typeof window === 'undefined') return false
  return (
    isOn(readSetting('tavro_runtime_perf')) || isOn(new URLSearchParams(location.search).get('perfDebug'))
  )
}
