/**
 * Unregisters the site's service workers, then deletes its caches, marking one list item as done
 * after each stage, and opens the application under an address that no cache knows. The page needs
 * at least four list items, because steps 0 to 3 are marked.
 */
const steps = [...document.querySelectorAll('li')]

async function finish(step, pauseInMs) {
  steps[step].className = 'done'
  await new Promise(resolve => setTimeout(resolve, pauseInMs))
}

async function clearCache() {
  const agents = (await navigator.serviceWorker?.getRegistrations()) ?? []
  await Promise.all(agents.map(agent => agent.unregister()))
  await finish(0, 500)
  const names = globalThis.caches ? await caches.keys() : []
  await Promise.all(names.map(name => caches.delete(name)))
  await finish(1, 500)
  // The local databases stay: they hold bills that the server may not have yet.
  await finish(2, 500)
  await finish(3, 1000)
  location.href = `./?nocache=${Date.now()}`
}

clearCache().catch(error => {
  console.error('Cache clear error:', error)
  alert('Error clearing cache. Please clear manually via browser settings.')
})
