import { onAppEvent } from './events'
import { readSetting } from './settingsStore'
import { lsUnderscore } from './slot'

// From a cheap tablet to a desktop: sizes, intervals and effects follow the device's class.

export type DevicePerfMode = 'low' | 'high'

const MODE_KEY = lsUnderscore('device_perf_mode')

function storedMode(): DevicePerfMode | null {
  const mode = readSetting(MODE_KEY)
  return mode === 'low' || mode === 'high' ? mode : null
}

function matches(query: string): boolean {
  return window.matchMedia(query).matches
}

export type DeviceReport = { memoryGb?: number; cores?: number; isTouch: boolean }

export function isWeakDevice({ memoryGb, cores, isTouch }: DeviceReport): boolean {
  if (memoryGb && memoryGb <= 4) return true
  if (cores && cores <= 4) return true
  // A touch device that does not say what it has is taken for a cheap one.
  return isTouch && !(memoryGb && cores && memoryGb >= 8 && cores >= 8)
}

export function isLowEndDevice(): boolean {
  const mode = storedMode()
  if (mode) return mode === 'low'
  return isWeakDevice({
    // Only some browsers report their memory, and the standard types leave it out.
    memoryGb: (navigator as { deviceMemory?: number }).deviceMemory,
    cores: navigator.hardwareConcurrency,
    isTouch: matches('(pointer: coarse)'),
  })
}

export function getDevicePerfMode(): DevicePerfMode {
  return isLowEndDevice() ? 'low' : 'high'
}

/** Stores the user's choice and reloads, because sizes and intervals are read when a screen starts. */
export function setDevicePerfMode(mode: DevicePerfMode): void {
  if (storedMode() === mode) return
  try {
    localStorage.setItem(MODE_KEY, mode)
  } catch {
    // A reload without the stored choice changes nothing, and does no harm.
  }
  location.reload()
}

export function prefersReducedMotion(): boolean {
  return matches('(prefers-reduced-motion: reduce)')
}

export function applyDevicePerfClasses(): void {
  const low = isLowEndDevice()
  const root = document.documentElement
  root.classList.toggle('pos-low-end', low)
  root.classList.toggle('pos-reduce-motion', low || prefersReducedMotion())
  root.dataset.posPerf = low ? 'low' : 'normal'
}

export function isWindowsTouchDevice(): boolean {
  const agent = navigator.userAgent
  if (!/windows/i.test(agent) || /android|iphone|ipad|ipod/i.test(agent)) return false
  const hasMouse = matches('(pointer: fine)') && matches('(hover: hover)')
  return navigator.maxTouchPoints > 0 && !hasMouse
}

const tillHost = () => document.querySelector<HTMLElement>('[data-pos-host]')

export function isPosInBackground(): boolean {
  return document.hidden || tillHost()?.dataset.posActive === '0'
}

/** Calls back whenever the till may have come to the front or left it. */
export function watchPosActivity(callback: () => void): () => void {
  const notify = () => callback()
  const host = tillHost()
  const observer = new MutationObserver(notify)
  if (host) observer.observe(host, { attributeFilter: ['data-pos-active'] })
  document.addEventListener('visibilitychange', notify)
  const stopHearing = onAppEvent('posPageActivated', notify)
  return () => {
    observer.disconnect()
    document.removeEventListener('visibilitychange', notify)
    stopHearing()
  }
}

export const getProductsPageSize = () => (isLowEndDevice() ? 30 : 50)
export const getRecentBillsLimit = () => (isLowEndDevice() ? 12 : 20)
export const getClockTickMs = () => (isLowEndDevice() ? 30_000 : 15_000)
