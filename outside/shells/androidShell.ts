import type { PluginCore, ShellPrinter } from '../../app/foundation/shells/contract'

type Options = {
  /** The operations of the installed version; all others reject, as an old shell would. */
  methods?: string[]
  /** What an operation answers in place of `{ ok: true }`. */
  answers?: Record<string, unknown>
  showsWebsite?: boolean
  /** It updates the interface itself, by the methods `request`, `update` and `ready`. */
  updatesInterface?: boolean
}

/**
 * Gives the page an Android shell. It uses nothing outside itself, so that a browser test can send it ahead:
 * `page.addInitScript(installAndroidShell, { methods: ['printRaw'] })`. `shellCalls` lists what the page asked, and
 * `tellFromShell(event)` speaks as the shell. A function that the test has exposed under an operation's name answers it.
 */
export function installAndroidShell({
  methods = [],
  answers = {},
  showsWebsite = false,
  updatesInterface = false,
}: Options = {}): void {
  const calls: { name: string; args: unknown }[] = []
  const listeners = new Map<string, Set<(detail: unknown) => void>>()
  const plugin: Record<string, unknown> = {
    addListener: async (event: string, listener: (detail: unknown) => void) => {
      const heard = listeners.get(event) ?? new Set()
      listeners.set(event, heard.add(listener))
      return { remove: () => heard.delete(listener) }
    },
  }
  const printers: ShellPrinter[] = []
  const setStatus = (id: string, status: string) =>
    Object.assign(printers.find(one => one.id === id) ?? {}, { status })
  const keptPrinters: Record<string, (printer: ShellPrinter) => unknown> = {
    listPrinters: () => ({ printers }),
    addPrinter(given) {
      const printer = { ...given, id: `android:${printers.length + 1}`, status: 'available' }
      printers.push(printer)
      return { printer }
    },
    connectPrinter: ({ id }) => setStatus(id, 'connected'),
    disconnectBluetoothPrinter: ({ id }) => setStatus(id, 'available'),
  }
  for (const name of methods) {
    plugin[name] = async (args?: unknown) => {
      calls.push({ name, args })
      const exposed = Reflect.get(window, name)
      if (exposed) return exposed(args)
      return answers[name] ?? keptPrinters[name]?.(args as ShellPrinter) ?? { ok: true } // each of these is asked about a printer
    }
  }
  const core: PluginCore = {
    isNativePlatform: () => true,
    getPlatform: () => 'android',
    isPluginAvailable: name =>
      name === 'TavroDevice' || (updatesInterface && ['TavroWebUi', 'TavroHttp'].includes(name)),
    headers: [{ name: 'TavroDevice', methods: methods.map(name => ({ name })) }],
    plugin: () =>
      new Proxy(plugin, {
        get: (target, name) =>
          target[String(name)] ??
          (async () => Promise.reject(new Error(`${String(name)} is not implemented`))),
      }),
  }
  Object.assign(window, {
    TavroPluginCore: core,
    __TAVRO_WEBSITE_BRIDGE__: showsWebsite,
    shellCalls: calls,
    tellFromShell: (event: string, detail?: unknown) => {
      for (const listener of listeners.get(event) ?? []) listener(detail)
    },
  })
}
