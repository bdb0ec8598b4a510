/*
 * Puts a desktop bridge on the window whose `call` finds its answer by the name of the operation
 * and records what was asked. The answers share state that lives in one installation: window,
 * sites, startup and printers change with the calls, and a new installation starts afresh apart
 * from the array of printers it is given. SQL calls take another way, to the function on the
 * window.
 */
import type {
  DesktopBridge,
  DesktopCapability,
  ShellPrinter,
  SqlCall,
  SqlRequest,
} from '../../app/foundation/shells/contract'

declare global {
  interface Window {
    /** Answers the call "sql", see sqlite.ts. */
    shellSqlite?: SqlCall
  }
}

type Options = {
  capabilities?: DesktopCapability[]
  protocol?: number
  printers?: ShellPrinter[]
  /** A newer interface that the shell can fetch. */
  nextInterface?: string
}

/**
 * Gives the page a Windows desktop shell. It uses nothing outside itself, so that a browser test can send it ahead:
 * `page.addInitScript(installWindowsShell, { capabilities: ['windowControls'] })`. `shellCalls` lists what the page asked.
 */
export function installWindowsShell({
  capabilities = [],
  protocol = 1,
  printers = [],
  nextInterface = '',
}: Options = {}): void {
  const state = { maximized: false, fullscreen: false }
  const sites = ['pos.example.lk', 'test.example.lk'].map((address, at) => ({
    id: `site-${at + 1}`,
    address,
  }))
  const choice = { selected: 'site-1' }
  const startup = { enabled: false }
  // `never` lets each answer name its own type of argument; `call` casts in return.
  const answers: Record<string, (args: never) => unknown> = {
    getInfo: () => ({ website: location.origin, version: '1.0.0' }),
    listPrinters: () => ({ printers }),
    listUsbDevices: () => ({ devices: [] }),
    listBluetoothPrinters: () => ({ devices: [] }),
    addPrinter: (printer: ShellPrinter) => {
      // The number follows the current count: with one printer present the new one is 'windows:2'.
      const added = { ...printer, id: `windows:${printers.length + 1}` }
      printers.push(added)
      return { printer: added }
    },
    removePrinter: ({ id }: { id: string }) => {
      // Makes a new array, so the one passed in keeps the printer, while `listPrinters` reads the
      // new one.
      printers = printers.filter(printer => printer.id !== id)
    },
    webUiCheck: () => ({ version: nextInterface, available: nextInterface !== '' }),
    webUiStage: () => ({ version: nextInterface }),
    getAppSites: () => ({ sites, ...choice }),
    setAppSite: ({ id }: { id: string }) => Object.assign(choice, { selected: id }),
    getWindowsStartup: () => startup,
    setWindowsStartup: (wanted: typeof startup) => Object.assign(startup, wanted),
    windowGetState: () => state,
    windowToggleMaximize: () => Object.assign(state, { maximized: !state.maximized }),
    windowToggleFullscreen: () => Object.assign(state, { fullscreen: !state.fullscreen }),
  }
  const calls: { name: string; args: object }[] = []
  const bridge: DesktopBridge = {
    protocol,
    capabilities: Object.fromEntries(['printers', ...capabilities].map(name => [name, true])),
    call: async (name, args) => {
      // Comes before the recording, so SQL never shows up in `shellCalls`.
      if (name === 'sql') return window.shellSqlite?.(args as SqlRequest)
      calls.push({ name, args })
      // The page gets a copy, or an answer it holds would change with the next toggle. Unknown
      // operations, and those that return nothing, answer `{ ok: true }`.
      return structuredClone(answers[name]?.(args as never) ?? { ok: true })
    },
  }
  Object.assign(window, { TavroDesktopBridge: bridge, shellCalls: calls })
}
