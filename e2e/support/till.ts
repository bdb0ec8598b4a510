import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { build, type Rollup } from 'vite'
import { expect } from './test'

type Service =
  | 'addCashier'
  | 'billFrom'
  | 'cashiers'
  | 'addProduct'
  | 'productId'
  | 'setPrice'
  | 'stockOf'
  | 'sell'
  | 'openRegister'
  | 'takeCash'
  | 'expectedCash'
  | 'closeRegister'

/** Where the application offers services to journeys, and under which name a window then has them. */
interface Services {
  file: string
  name: string
}

const scripts = new Map<Services, Promise<string>>()

/** The services as one script, without the application's screens. */
async function buildServices({ file }: Services): Promise<string> {
  const root = join(import.meta.dirname, '../..')
  const built = await build({
    configFile: false,
    root,
    base: '/app/',
    logLevel: 'error',
    build: {
      write: false,
      rollupOptions: { input: join(root, file), output: { format: 'iife' } },
    },
  })
  const { output } = [built].flat()[0] as Rollup.RollupOutput // the result of a build that watches nothing
  return output[0].code
}

export async function useService<Result>(
  page: Page,
  services: Services,
  service: string,
  ...given: unknown[]
): Promise<Result> {
  const script = scripts.get(services) ?? buildServices(services)
  scripts.set(services, script)
  for (;;) {
    // In one step: the window may load anew between two.
    const done = await page.evaluate(
      async ([name, service, given]) =>
        name in window && { answer: await Reflect.get(Reflect.get(window, name), service)(...given) },
      [services.name, service, given] as const,
    )
    if (done) return done.answer
    await page.evaluate(await script)
  }
}

const TILL = { file: 'e2e/inPage/till.ts', name: 'journeyServices' }

/** Uses the till of a window as its screens will, through the shop's data services. */
const use = <Result>(page: Page, service: Service, ...given: unknown[]) =>
  useService<Result>(page, TILL, service, ...given)

/** A product on this device, with or without a network. Gives its local id. */
export const addProduct = (page: Page, name: string, stock: number, fields: object = {}) =>
  use<string>(page, 'addProduct', name, stock, fields)

/** A product that the server knows, so that it can be sold everywhere. */
export async function stockProduct(
  page: Page,
  name: string,
  stock: number,
  fields: object = {},
): Promise<number> {
  const localId = await addProduct(page, name, stock, fields)
  await expect.poll(() => use<number>(page, 'productId', localId)).toBeGreaterThan(0)
  return use(page, 'productId', localId)
}

/** Gives the local id of the bill, under which the server knows it, too. */
export const sell = (page: Page, productId: number, quantity = 1) =>
  use<string>(page, 'sell', productId, quantity)

export const setPrice = (page: Page, productId: number, price: number) =>
  use<void>(page, 'setPrice', productId, price)

export const billFrom = (page: Page, supplier: string, amount: number) =>
  use<void>(page, 'billFrom', supplier, amount)

export const localStock = (page: Page, productId: number) => use<number>(page, 'stockOf', productId)

/** An employee who sells with a PIN, known to this device. */
export async function hireCashier(page: Page, name: string, pin: string, rights = {}): Promise<void> {
  await use(page, 'addCashier', name, pin, rights)
  await expect.poll(() => use(page, 'cashiers'), { timeout: 20_000 }).toContain(name)
}

/** The drawer that is open at this window. */
export const registerOf = (page: Page) => ({
  open: (cash: number) => use<string>(page, 'openRegister', cash),
  takeCash: (amount: number) => use<void>(page, 'takeCash', amount),
  expected: () => use<number | null>(page, 'expectedCash'),
  close: (counted: number) => use<void>(page, 'closeRegister', counted),
})

/** Loads the application anew and opens the till. It is there once `ready` shows. */
export async function openTill(
  page: Page,
  ready = page.getByRole('button', { name: /^Cash/ }),
): Promise<void> {
  await page.goto('/app/')
  await page
    .getByRole('button', { name: /^(Point of Sale|POS)$/ })
    .first()
    .click()
  await expect(ready).toBeVisible()
}

/** Puts a product on the bill of an open till. */
export async function scan(page: Page, barcode: string): Promise<void> {
  const search = page.getByLabel('Search', { exact: true })
  await search.fill(barcode)
  await search.press('Enter')
  await expect(page.locator('.till-total')).toContainText(/Rs\. [1-9]/)
}

interface Change {
  entity: string
  entity_id: number
  data: Record<string, unknown>
}

/** The records of one kind as the server has them for the person who is signed in at this window. */
export async function serverRecords(page: Page, table: string): Promise<Record<string, unknown>[]> {
  const changes = await page.evaluate(async (): Promise<Change[]> => {
    const token = localStorage.getItem('tavro_app_token') ?? localStorage.getItem('tavro_test_token')
    const headers = { Authorization: `Bearer ${token}` }
    const answer = await fetch('/api/v1/sync/changes?since=2020-01-01T00:00:00.000&limit=5000', { headers })
    return (await answer.json()).changes
  })
  return changes.filter(({ entity }) => entity === table).map(({ data }) => data)
}
