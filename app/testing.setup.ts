import { vi } from 'vitest'

// As patient as `expect.poll`: several runs may share a machine.
const { waitFor } = vi
vi.waitFor = (isSo, limits = { timeout: 15_000 }) => waitFor(isSo, limits)

/** Test files that run after one another in the same browser share its storage; each one starts on a new device. */
localStorage.clear()
sessionStorage.clear()
for (const name of await caches.keys()) await caches.delete(name)
const databases = await indexedDB.databases()
await Promise.all(
  databases.map(
    ({ name = '' }) =>
      new Promise((resolve, reject) => {
        const request = indexedDB.deleteDatabase(name)
        request.onsuccess = resolve
        request.onerror = reject
      }),
  ),
)
