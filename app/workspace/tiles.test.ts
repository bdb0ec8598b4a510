/*
 * Checks that a launcher shows the same tiles in the same order before and after the viewer's
 * permissions have loaded.
 */
import { expect, test } from 'vitest'
import { tilesFor } from './tiles'

test('no tile moves when the rights of a cashier arrive', () => {
  const cashier = { userRole: 'cashier', isOwnerOrAdmin: false, isPlatformOwner: false, hasUnsentWork: false }
  const idsWith = (loading: boolean) =>
    tilesFor({ ...cashier, loading, hasPermission: () => !loading }).map(({ id }) => id)
  expect(idsWith(true)).toEqual(idsWith(false))
})
