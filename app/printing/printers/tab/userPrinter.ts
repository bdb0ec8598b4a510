import { deviceSetting } from '../../../foundation/deviceSetting'

const settings = new Map<number, ReturnType<typeof deviceSetting<string | null>>>()

/** The id of the printer that a person has marked as his own on this device. It decides nothing. */
export function userPrinter(userId: number) {
  const setting =
    settings.get(userId) ??
    deviceSetting(`user_printer_${userId}`, stored => (stored ? String(stored) : null))
  settings.set(userId, setting)
  return setting
}
