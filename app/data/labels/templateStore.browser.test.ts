/*
 * Checks the label template store with a fake server and the device's real copy, mostly by cutting
 * the connection or holding back answers. `openBranch` signs a person in to a branch and sets the
 * list that the server gives; a test then replaces routes as it goes. What counts is which version
 * is listed afterwards and whether it is still marked as waiting on the device.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createDefaultTemplateV2 } from '../../../common/labels/factories'
import { authService } from '../../auth/authService'
import { fakeServer, newToken, person } from '../../auth/testing'
import { setTokenSource } from '../../foundation/api'
import {
  deleteTemplateV2,
  duplicateTemplateV2,
  getTemplatesV2,
  isChangedOnServer,
  saveTemplateV2,
  setDefaultTemplateV2,
} from './templateStore'

afterEach(() => vi.restoreAllMocks())

const PATH = 'barcode/templates-v2'
const design = (template_name: string) => ({ ...createDefaultTemplateV2(), template_name })
const shelf = { ...design('Shelf'), id: 'shelf' }
/**
 * Listing is not a mere look: online it asks the server and rewrites the device's copy, and a
 * branch's first listing also uploads what waits there.
 */
const names = async () =>
  (await getTemplatesV2()).map(one => one.template_name + (one._local_pending ? ' (here)' : ''))

/**
 * The copy and the flag for the first upload are kept by branch, so tests with different numbers
 * do not meet each other's designs.
 */
function openBranch(branch_id: number) {
  const server = fakeServer()
  const user = vi.spyOn(authService, 'getUser').mockResolvedValue(person({ branch_id }))
  setTokenSource(newToken)
  server.routes[PATH] = () => ({ body: [shelf] })
  return { server, user }
}

test('without the server designs are kept on the device, and nothing is called done that it did not do', async () => {
  const { server } = openBranch(1)
  expect(await names()).toEqual(['Shelf'])
  server.isOnline = false
  expect(await saveTemplateV2(design(' Bag '))).toMatchObject({ serverSaved: false, error: 'Offline' })
  const copy = await duplicateTemplateV2('shelf')
  await expect(deleteTemplateV2('shelf')).rejects.toThrow('Offline')
  await expect(setDefaultTemplateV2('shelf')).rejects.toThrow('Offline')
  await saveTemplateV2({ ...shelf, template_name: 'Shelf 2' })
  // The edit waits here, but the server has listed this template before. It is therefore not among
  // the never sent, and deleting it still needs the server.
  await expect(deleteTemplateV2('shelf')).rejects.toThrow('Offline')
  expect(await names()).toEqual(['Bag (here)', 'Shelf (copy) (here)', 'Shelf 2 (here)'])
  // This one was never sent, so it can go although the server cannot be asked.
  await deleteTemplateV2(copy?.id ?? '')

  server.isOnline = true
  // The server lists 'Shelf', yet the waiting edit stands in its place. 'Bag' is not uploaded by
  // itself, as this branch had its first upload at the first listing.
  expect(await names()).toEqual(['Bag (here)', 'Shelf 2 (here)'])
  server.routes[`${PATH}/shelf`] = ({ body }) => ({ body: { ...body, print_cells: undefined } })
  expect((await saveTemplateV2({ ...shelf, print_cells: [1] })).error).toContain(
    'did not retain the page layout',
  )
  expect((await saveTemplateV2(shelf)).serverSaved).toBe(true)
  expect(await names()).toEqual(['Bag (here)', 'Shelf'])
})

test('a design that neither the server nor the device takes is not called saved', async () => {
  openBranch(2).server.isOnline = false
  // Aborting the transaction makes the write to the copy fail, so that neither side has the
  // design.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore) {
    this.transaction.abort()
    return Object()
  })
  await expect(saveTemplateV2(design('Bag'))).rejects.toThrow('could not be saved on this device')
})

test('what was designed before the first list is sent once', async () => {
  const { server } = openBranch(3)
  server.isOnline = false
  const { template } = await saveTemplateV2(design('Bag'))
  server.isOnline = true
  // The design already has an id, so it is sent to its own path. Only then does the list include
  // it.
  server.routes[`${PATH}/${template.id}`] = ({ body }) => {
    server.routes[PATH] = () => ({ body: [shelf, body] })
    return { body }
  }
  expect(await names()).toEqual(['Bag', 'Shelf'])
})

test('a slow list undoes no save, and stays out of the next branch', async () => {
  const { server, user } = openBranch(4)
  server.routes[`${PATH}/shelf`] = ({ body }) => {
    server.routes[PATH] = () => ({ body: [body] })
    return { body }
  }
  // The save happens while the list is on its way, so the answer is older than the save. The store
  // notices that something was sent meanwhile and asks again; by then the route gives 'Newer'.
  server.routes[PATH] = async () => {
    await saveTemplateV2({ ...shelf, template_name: 'Newer' })
    return { body: [shelf] }
  }
  expect(await names()).toEqual(['Newer'])

  // The person changes branch before the answer arrives. The list belongs to branch 4 and must be
  // neither shown in branch 5 nor, as the offline listing shows, stored there.
  server.routes[PATH] = () => {
    user.mockResolvedValue(person({ branch_id: 5 }))
    return { body: [shelf] }
  }
  expect(await names()).toEqual([])
  server.isOnline = false
  expect(await names()).toEqual([])
})

test('a design is kept before the server answers, and a late answer replaces no newer one', async () => {
  const { server } = openBranch(6)
  expect(await names()).toEqual(['Shelf'])
  const answers: ((answer: { status?: number; body: object }) => void)[] = []
  server.routes[`${PATH}/shelf`] = () => new Promise(answer => answers.push(answer))
  const save = async (template_name: string) => {
    let saving: Promise<unknown> | undefined
    // Goes on once the device has the design; the promise of the whole save is returned and
    // settles only with the server's answer.
    await new Promise<void>(kept => {
      saving = saveTemplateV2({ ...shelf, template_name }, kept)
    })
    return saving
  }
  const first = save('First try')
  await expect.poll(names).toEqual(['First try (here)'])
  await expect.poll(() => answers.length).toBe(1)
  const second = save('Done again')
  await expect.poll(() => answers.length).toBe(2)
  answers[0]?.({ status: 500, body: {} })
  expect(await first).toMatchObject({ serverSaved: false })
  expect(await names()).toEqual(['Done again (here)'])
  answers[1]?.({ body: { ...shelf, template_name: 'Done again' } })
  expect(await second).toMatchObject({ serverSaved: true })
  // Offline, the listing reads the copy. The list route still gives the old 'Shelf', which would
  // replace the saved name.
  server.isOnline = false
  expect(await names()).toEqual(['Done again'])
})

test.each([
  ['was saved by another device', { updated_at: '2', template_name: 'Elsewhere' }, true],
  ['is the one that it was made from', { updated_at: '1', template_name: 'Shelf' }, false],
  ['is this very design, whose answer was lost', { updated_at: '2', template_name: 'Offline' }, false],
])('a design edited offline is compared with the server, whose version %s', async (_, stored, isOther) => {
  const { server } = openBranch(7)
  const opened = { ...shelf, updated_at: '1' }
  server.routes[PATH] = () => ({ body: [opened] })
  await getTemplatesV2()
  server.isOnline = false
  const { template } = await saveTemplateV2({ ...opened, template_name: 'Offline' })
  // Saving a waiting design again must keep '1' as the version it was made from, and not take the
  // local time of the first save.
  await saveTemplateV2({ ...template, template_name: 'Offline' })
  server.isOnline = true
  server.routes[`${PATH}/shelf`] = () => ({ body: { ...template, ...stored } })
  // With '1' noted, an answer of '1' is no change. An answer of '2' is one only if the design
  // differs too, which leaves out the third case.
  expect(await isChangedOnServer('shelf')).toBe(isOther)
})
