import { type OwnServers, startOwnServers } from './ownServers'
import { test as base } from './test'

export const PLATFORM_OWNER = {
  username: 'platform@example.lk',
  password: 'sees-every-shop',
  business: '',
  branch: '',
}

/** With a server of its own, which has a platform owner and none of the other journeys' shops. */
export const test = base.extend<{ servers: OwnServers }>({
  servers: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads from this pattern that nothing else is needed.
    async ({}, use) => {
      const servers = await startOwnServers('own', {
        PLATFORM_OWNER_EMAIL: PLATFORM_OWNER.username,
        PLATFORM_OWNER_PASSWORD: PLATFORM_OWNER.password,
      })
      await use(servers)
      await servers.stop()
    },
    { timeout: 120_000 },
  ],
})
