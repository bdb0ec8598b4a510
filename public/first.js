// Runs before anything is drawn. A file of its own, because the page's security policy refuses scripts inside it.

// The theme of the last visit, so that nobody is dazzled while the application loads. An online shop starts light.
try {
  if (location.pathname.includes('/store/') || localStorage.getItem('tavro_last_theme') === 'light') {
    document.documentElement.dataset.theme = 'light'
    document.querySelector('meta[name="color-scheme"]').content = 'light'
  }
} catch {
  // Without storage the page starts dark.
}

// What cannot be fetched may be the very code that would say so, so this screen stands here for all programs.
globalThis.showLoadFailure = (text = 'Could not load the app. Check your connection and reload.') => {
  const message = document.createElement('p')
  message.textContent = text
  const reload = document.createElement('button')
  reload.type = 'button'
  reload.className = 'ui-btn ui-btn--primary'
  reload.textContent = 'Reload'
  reload.addEventListener('click', () => location.reload())
  const screen = document.createElement('div')
  screen.className = 'grid h-dvh place-content-center justify-items-center gap-6 p-6 text-center text-md'
  screen.setAttribute('role', 'alert')
  screen.append(message, reload)
  document.getElementById('root')?.replaceChildren(screen)
}
addEventListener('error', ({ target }) => target.type === 'module' && showLoadFailure(), { capture: true })

// An offline agent of the whole site would answer in place of this application's own and serve old files.
const basePath = new URL('.', document.currentScript.src).pathname
if (basePath !== '/') {
  navigator.serviceWorker
    ?.getRegistrations()
    .then(agents => {
      for (const agent of agents) {
        if (new URL(agent.scope).pathname === '/') agent.unregister()
      }
    })
    .catch(() => {})
}

// The customer's screen shows no browser around the cart. It asks again itself when this is refused.
if (new URLSearchParams(location.search).get('customer_display') === '1') {
  const fillScreen = screen => {
    document.documentElement.requestFullscreen?.({ navigationUI: 'hide', screen }).catch(() => {})
  }
  if (window.getScreenDetails) {
    window.getScreenDetails().then(
      ({ currentScreen }) => fillScreen(currentScreen),
      () => fillScreen(),
    )
  } else {
    fillScreen()
  }
}
