/** Whether the next version lies complete on this device. */
export async function isUpdateDownloaded(): Promise<boolean> {
  const registration = await navigator.serviceWorker?.getRegistration()
  return Boolean(registration?.waiting)
}

/** Fetches the newest version, waits until all of it is here, and starts it. */
export async function installUpdate(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration()
  if (navigator.onLine) await registration?.update()
  if (registration?.installing) await installed(registration.installing)
  registration?.waiting?.postMessage({ type: 'SKIP_WAITING' })
  location.reload()
}

function installed(agent: ServiceWorker): Promise<void> {
  return new Promise((resolve, reject) => {
    agent.addEventListener('statechange', () => {
      if (agent.state === 'redundant') reject(new Error('The download was interrupted. Please try again.'))
      else resolve()
    })
  })
}
