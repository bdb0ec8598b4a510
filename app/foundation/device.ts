import { newLocalId } from '../../common/records/ids'
import { operatingSystemOf } from '../../common/text/operatingSystem'
import { getGeneralSettings } from './generalSettings'
import { readSetting } from './settingsStore'

// One identity for the device: these keys are shared by all slots.
const ID_KEY = 'tavro_pos_device_id'
const TILL_KEY = 'tavro_pos_till_key'
const NAME_KEY = 'tavro_pos_device_name'

/** Fails when the browser refuses to store a new id: a device whose id changes with every page cannot hold a register. */
export const getOrCreatePosDeviceId = () => getOrCreate(ID_KEY)

function getOrCreate(key: string): string {
  const stored = readSetting(key)
  if (stored?.trim()) return stored
  const id = newLocalId()
  localStorage.setItem(key, id)
  return id
}

/** For the server alone: the device's id stands in records that all staff read, and proves nothing to a display. */
export function findTillKey(): string | undefined {
  try {
    return getOrCreate(TILL_KEY)
  } catch {
    return undefined
  }
}

/** For messages that only mention the device: left out where the browser refuses to store an id. */
export function findPosDeviceId(): string | undefined {
  try {
    return getOrCreatePosDeviceId()
  } catch {
    return undefined
  }
}

function getPosDeviceName(): string {
  const stored = readSetting(NAME_KEY)
  if (stored?.trim()) return stored
  const name = deviceNameOf(navigator.userAgent, navigator.platform)
  try {
    localStorage.setItem(NAME_KEY, name)
  } catch {
    // The name is worked out again next time.
  }
  return name
}

export function deviceNameOf(userAgent: string, platform: string): string {
  const system = operatingSystemOf(userAgent, platform)
  return userAgent ? `${system} · ${userAgent.slice(0, 80)}` : system
}

/** The fields of a register record that name the device which opens it. */
export function getPosDeviceInfo(): { opened_device_id: string; opened_device_name: string } {
  return { opened_device_id: getOrCreatePosDeviceId(), opened_device_name: getPosDeviceName() }
}

export type RegisterDevice = {
  opened_device_id?: string | number | null
  opened_device_name?: string | null
  register_number?: string | number | null
}

export function isRegisterOpenOnThisDevice(register: RegisterDevice | null | undefined): boolean {
  if (!register) return false
  return getGeneralSettings().skipCashRegistry === true || wasOpenedOnThisDevice(register)
}

export function wasOpenedOnThisDevice({ opened_device_id }: RegisterDevice): boolean {
  const openedOn = String(opened_device_id ?? '')
  return openedOn.trim() === '' || openedOn === getOrCreatePosDeviceId()
}

export function canUseRegisterOnThisDevice(
  register: RegisterDevice | null | undefined,
  { isOwnerOrAdmin = false } = {},
): { ok: true } | { ok: false; message: string } {
  if (!register) {
    return {
      ok: false,
      message: 'Cash register not found. Reopen POS and select an open register for this branch.',
    }
  }
  if (isOwnerOrAdmin || isRegisterOpenOnThisDevice(register)) return { ok: true }
  const subject = register.register_number
    ? `Cash register ${register.register_number}`
    : 'This cash register'
  const label = register.opened_device_name?.split(' · ')[0]?.trim()
  const where = label ? ` (${label})` : ''
  return {
    ok: false,
    message: `${subject} is open on another device${where}. Continue on that device, or ask an owner/admin to open this register here.`,
  }
}
