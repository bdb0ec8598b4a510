/*
 * Checks over HTTP that saved report preferences are merged, checked, completed and kept apart by
 * person.
 */
import { expect, test } from 'vitest'
import { hire, newShop } from '../accounts/testing'
import { testServer } from '../testing'

const PATH = '/api/v1/reports/preferences'

test('report preferences are merged field by field and belong to one person', async () => {
  const server = await testServer()
  const { owner, businessId, branchId } = await newShop(server)
  // Sent at once on purpose: neither write may lose the other's fields. The unknown field and page
  // are accepted, and the page reads back as dashboard. Three parts become percents that add up to
  // 100.
  await Promise.all([
    owner.call('PUT', PATH, { tableView: true, other: 1 }),
    owner.call('PUT', PATH, { profitDivideParts: 3, startupPage: 'nowhere' }),
  ])
  expect((await owner.call('PUT', PATH, { tableView: 'no' })).status).toBe(422)
  expect((await owner.call('GET', PATH)).body).toMatchObject({
    preferences: { tableView: true, startupPage: 'dashboard', profitDividePercents: [33.33, 33.33, 33.34] },
  })
  const cashier = await hire(server, businessId, branchId, 'cashier')
  expect((await cashier.call('GET', PATH)).body).toMatchObject({ preferences: { tableView: false } })
})
