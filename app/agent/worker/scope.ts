/** The library types know only the general worker; this code runs as the agent of its folder. */
export const agent = self as unknown as ServiceWorkerGlobalScope

/** The folder of the application, which is also the folder of this script. */
export const BASE = new URL('.', agent.location.href).pathname

export interface ReleaseFile {
  /** Relative to the folder; the entry page is the folder itself. */
  url: string
  /** SHA-256 of the content. */
  revision: string
}

/** Written in by the build that this agent belongs to. */
declare const RELEASE: { version: string; files: ReleaseFile[] }
export const { version, files } = RELEASE

export const addressOf = (file: ReleaseFile) => new URL(file.url, agent.location.origin + BASE).href

/** Every window of this application, also those that started without the agent. */
export async function tellWindows(message: object): Promise<void> {
  const windows = await agent.clients.matchAll({ type: 'window', includeUncontrolled: true })
  for (const window of windows) {
    if (new URL(window.url).pathname.startsWith(BASE)) window.postMessage(message)
  }
}
