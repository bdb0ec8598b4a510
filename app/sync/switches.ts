/**
 * Parts of the sync that can be switched off: by the page, through a flag of the window, or else by the build. All are
 * on unless one of them says otherwise.
 */
function isSwitchedOn(flag: string, buildSetting: unknown): boolean {
  const choice: unknown = Reflect.get(globalThis, flag)
  if (typeof choice === 'boolean') return choice
  return !/^\s*(0|false|off)\s*$/i.test(String(buildSetting ?? ''))
}

/** The stream that brings the changes of the other devices. */
export const isSyncV3Enabled = () => isSwitchedOn('__SYNC_V3__', import.meta.env.VITE_SYNC_V3)

/** The realtime socket: presence, messages between devices, remote actions. */
export const isSyncV1WsEnabled = () => isSwitchedOn('__SYNC_V1_WS__', import.meta.env.VITE_SYNC_V1_WS)

/** Sending a change to the other tills at once, before the server has it. */
export const isRelayEnabled = () => isSwitchedOn('__SYNC_V3_RELAY__', import.meta.env.VITE_SYNC_V3_RELAY)
