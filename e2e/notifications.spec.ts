import { createPushService } from '../outside/pushService'
import { createAlertApp } from '../outside/shells/alertApp'
import { installAndroidShell } from '../outside/shells/androidShell'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { openTill, registerOf, scan, sell, stockProduct } from './support/till'

const patience = { timeout: 60_000 }

/** A browser without a screen has neither a push service nor anybody to ask. */
function allowPush(subscription: { endpoint: string }) {
  // The answer lives in localStorage because this script runs again in every new document, where a
  // plain variable would fall back to "default" after a reload.
  const isOn = () => localStorage.getItem('allowed') !== null
  // The argument reaches the page as plain data, so the methods of a subscription have to be added
  // here. When it is turned into JSON, toJSON leaves just the endpoint and its keys.
  const own = { ...subscription, options: {}, toJSON: () => subscription, unsubscribe: async () => true }
  Object.defineProperty(Notification, 'permission', { get: () => (isOn() ? 'granted' : 'default') })
  Notification.requestPermission = async () => {
    localStorage.setItem('allowed', '')
    return 'granted'
  }
  Object.assign(PushManager.prototype, {
    subscribe: async () => own,
    getSubscription: async () => (isOn() ? own : null),
  })
}

/** Nor does it show notifications. Runs in the agent: three messages at once, and a press on what is left of them. */
async function pushThreeSalesAndPress() {
  // Playwright sends this function to the agent as text, so everything it uses has to be declared
  // inside it; a helper from the module would be undefined there.
  type Shown = { title: string; body: string; tag: string; close(): void }
  const shown = new Set<Shown>()
  // A plain Event lacks the fields the agent reads, so they are put on it. This waitUntil holds
  // nothing back, which is why the promise below has to do the waiting.
  const tell = (type: string, fields: object) =>
    dispatchEvent(Object.assign(new Event(type), { waitUntil() {} }, fields))
  // Counts calls rather than the size of the set, because the set shrinks when the agent closes a
  // notification. The replacements are in place before the first message goes out, and the three
  // messages follow without a pause, so their handlers overlap.
  await new Promise<void>(allShown => {
    let count = 0
    Object.assign(Reflect.get(self, 'registration'), {
      getNotifications: async ({ tag }: Shown) => [...shown].filter(one => one.tag === tag),
      async showNotification(title: string, options: Shown) {
        // A real browser replaces a notification that has the same tag, but this set does not. An
        // entry goes away when the agent calls close on it, so the single one expected at the end
        // means that the earlier ones were closed.
        const one: Shown = { ...options, title, close: () => shown.delete(one) }
        shown.add(one)
        if (++count === 3) allShown()
      },
    })
    for (const no of [1, 2, 3])
      tell('push', {
        data: { json: () => ({ notification_type: 'sales', body: `Bill ${no}`, url: '?page=reports' }) },
      })
  })
  // Copied before the press, since the press may close the notification and empty the set.
  const seen = [...shown].map(({ title, body }) => ({ title, body }))
  tell('notificationclick', { notification: [...shown][0] })
  return seen
}

test('an owner turns notifications on, and a press on one leaves the bill on his till', async ({
  newDevice,
}) => {
  const device = await newDevice()
  const { page } = device
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const { keys } = createPushService().newBrowser().subscription
  const subscription = { endpoint: `https://push.invalid/${keys.auth}`, keys }
  // Has to come before the shop is opened, because an init script affects only documents loaded
  // after it was added.
  await page.context().addInitScript(allowPush, subscription)
  await openShop(device)
  await stockProduct(page, 'Soap', 10, { barcode: '4790000000011' })
  await registerOf(page).open(1000)
  // Without a controlling agent there would be none to fetch from the context further down.
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  // Read once and kept, because the last poll still asks with it after the logout.
  const token = await page.evaluate(() => localStorage.getItem('tavro_app_token'))
  const ask = async (path: string) =>
    (
      await page.request.get(`/api/v1/notifications/${path}`, {
        headers: { authorization: `Bearer ${token}` },
      })
    ).json()

  // The page is not reloaded after this, so the invitation has to turn up by itself within the
  // minute that patience allows.
  await page.evaluate(() => localStorage.removeItem('tavro_app:push_banner_dismissed_at'))
  await expect(page.getByRole('dialog', { name: 'Turn on notifications' })).toBeVisible(patience)
  await looksRight(page, 'push-invitation')
  await button('Enable').click()
  await page.getByRole('checkbox', { name: 'New sales' }).check(patience)
  await expect.poll(() => ask('preferences')).toMatchObject({ preferences: { sales: true, refunds: true } })
  await looksRight(page, 'push-picker')
  await button('Done').click()
  expect(await ask('subscription-status')).toMatchObject({ endpoints: [subscription.endpoint] })

  await button('Settings').first().click()
  await button('Notification types').click()
  await expect(button('Enabled')).toBeDisabled()
  await expect(page.getByRole('switch', { name: 'New sales' })).toBeChecked()
  await looksRight(page, 'push-section')

  await openTill(page)
  await scan(page, '4790000000011')
  // A full page load would wipe this mark. Finding it again after the press shows that the app
  // changed screens inside the same window and did not start over.
  await page.evaluate(() => Object.assign(window, { isSameWindow: true }))
  // What is open at the till comes first.
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  await expect(dialog).toBeVisible()
  const [agent] = page.context().serviceWorkers()
  expect(await agent?.evaluate(pushThreeSalesAndPress)).toEqual([
    { title: 'Sales (3)', body: '1. Bill 3\n2. Bill 2\n3. Bill 1' },
  ])
  // The press asked for Reports while a dialog was open. The page just says so and leaves the
  // dialog alone; the move happens once Escape has closed it.
  await expect(page.getByText('Close what is open here to see "Reports".')).toBeVisible(patience)
  await expect(dialog).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('heading', { name: 'Reports', level: 1 })).toBeAttached(patience)
  expect(await page.evaluate(() => 'isSameWindow' in window)).toBe(true)
  // One soap at Rs. 100 was scanned before the press, and going back has to find it still in the
  // cart.
  await page.goBack()
  await expect(page.locator('.till-total')).toContainText('Rs. 100')

  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('tab', { name: 'General' }).click()
  await expect(button('Test push')).toBeEnabled()
  await button('Test push').scrollIntoViewIfNeeded()
  await looksRight(page, 'push-general')
  await page.getByRole('tab', { name: 'Notifications' }).click()
  await expect(page.getByRole('checkbox', { name: 'New sales' })).toBeChecked()
  await looksRight(page, 'push-tab')
  await button('Logout').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Logout' }).click()
  await expect.poll(() => ask('subscription-status'), patience).toMatchObject({ endpoints: [] })
})

test('the Android app shows a sale of the shop once, also while its page is closed', async ({
  newDevice,
}) => {
  const phone = await newDevice('phone')
  const { page } = phone
  const app = createAlertApp(`http://localhost:${process.env.E2E_SERVER_PORT}`)
  // These operations run in the test's own process and the page merely calls them, so they and the
  // list of shown alerts outlive the page. The shell is given their names, because functions
  // cannot travel as script arguments.
  for (const [name, operation] of Object.entries(app.operations))
    await page.context().exposeFunction(name, operation)
  await page.context().addInitScript(installAndroidShell, {
    methods: [...Object.keys(app.operations), 'openNotificationSettings'],
    showsWebsite: true,
  })
  const shop = await openShop(phone)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('Open menu').click()
  await button('Settings').click()
  await button('Notification types').click()
  await button('Enable').click()
  await expect(button('Enabled')).toBeDisabled()
  await page.getByRole('switch', { name: 'New sales' }).click()
  await looksRight(page, 'push-android')
  // In the evening the day's totals come between them.
  const news = () => [...app.shown.values()].filter(({ title }) => title !== 'Daily totals')
  const alerts = () => news().map(({ title, body }) => `${title}: ${body}`)
  await button('Test push').click()
  await expect.poll(alerts, patience).toEqual(['Test: Push notification test'])

  // From here the phone has no app page open, so a new alert can come only from the operations
  // called directly below.
  await page.goto('about:blank')
  const till = await newDevice()
  await signIn(till, shop)
  await expect(till.page.getByText(shop.branch)).toBeVisible(patience)
  // Two pieces at Rs. 100 make the Rs. 200 expected below, while "1 item" counts the line on the
  // bill and not the pieces.
  await sell(till.page, await stockProduct(till.page, 'Soap', 10), 2)
  const inBackground = () => app.operations.refreshBusinessAlerts().then(alerts)
  await expect.poll(inBackground, patience).toHaveLength(2)
  // This refreshes once more after the poll has already seen two alerts; a sale announced twice
  // would make it three.
  expect(await inBackground()).toEqual([
    'Test: Push notification test',
    expect.stringMatching(/^New sale · Kandy: .*Rs\. 200 · 1 item/),
  ])

  // The next person at this phone must not read them.
  await page.goto('/app/')
  await button('Open menu').click()
  await button('Logout').click()
  await expect(page.getByLabel('Username or Email')).toBeVisible(patience)
  // The till asks, since the phone has signed out. It never turned notifications on itself, so an
  // endpoint found here would be the phone's.
  const left = await till.page.evaluate(async () => {
    const authorization = `Bearer ${localStorage.getItem('tavro_app_token')}`
    return (await fetch('/api/v1/notifications/subscription-status', { headers: { authorization } })).json()
  })
  expect(left).toMatchObject({ endpoints: [] })
})
