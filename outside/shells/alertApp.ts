type AlertUser = { userId: string; token: string | null; deviceId: string }
type Alert = { id: number; title: string; body: string }

/**
 * Stands in for the part of the Android app that shows a business's alerts, as docs/android-alerts.md describes it. It
 * works on while the page is closed. Its operations have the names by which the page calls them.
 */
export function createAlertApp(server: string) {
  /** What the phone shows. An alert that comes again takes its own place. */
  const shown = new Map<number, Alert>()
  /** Those of the last answer: the server forgets them with the next request. */
  let lately: number[] = []
  let chosenBy = ''
  let user: AlertUser | null = null

  async function ask(by: AlertUser, method: string, query: string, body?: object) {
    const answer = await fetch(`${server}/api/v1/notifications/app-alerts${query}`, {
      method,
      headers: {
        authorization: `Bearer ${by.token}`,
        ...(body && { 'content-type': 'application/json' }),
      },
      body: body && JSON.stringify(body),
    })
    const { alerts = [], detail } = (await answer.json()) as { alerts?: Alert[]; detail?: string } // one or the other
    if (!answer.ok) throw new Error(detail)
    return alerts
  }

  async function refreshBusinessAlerts(): Promise<void> {
    if (!user) return
    const alerts = await ask(user, 'POST', '', { device_id: user.deviceId, shown: lately })
    for (const alert of alerts) shown.set(alert.id, alert)
    lately = alerts.map(({ id }) => id)
  }

  return {
    shown,
    operations: {
      refreshBusinessAlerts,
      businessAlertsStatus: async ({ userId }: { userId: string }) => ({ enabled: chosenBy === userId }),
      async enableBusinessAlerts(given: AlertUser) {
        user = given
        await refreshBusinessAlerts()
        chosenBy = given.userId
        return { enabled: true }
      },
      /** After each sign-in, with its new token. Somebody else's ends those of the person before. */
      async renewBusinessAlerts(given: AlertUser) {
        user = chosenBy === given.userId ? given : null
      },
      async disableBusinessAlerts() {
        const former = user
        // First: without a network nobody else ends them.
        user = null
        if (former) await ask(former, 'DELETE', `?device_id=${encodeURIComponent(former.deviceId)}`)
      },
    },
  }
}
