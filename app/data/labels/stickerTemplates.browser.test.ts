/*
 * Checks the sticker templates of a branch against the real local database: which defaults are
 * filled in on saving, and that one template at a time is the default. Each test starts signed in
 * and without the database of the test before, so a list holds just what that test saved.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { withoutOfflineDB } from '../../storage/testing'
import {
  deleteTemplateLocal,
  getTemplatesLocal,
  saveTemplateLocal,
  setDefaultTemplateLocal,
} from './stickerTemplates'

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
})

test('what is empty or 0 is stored as its default, but for the places that may be 0', async () => {
  const zeros = { page_left_margin: 0, variant_name_y_position: 0, expiry_date_y_position: null, darkness: 0 }
  await saveTemplateLocal({ template_name: ' Shelf ', cells_per_page: 2.9, price_suffix: ' ', ...zeros })
  expect(await getTemplatesLocal()).toMatchObject([
    {
      ...{ template_name: 'Shelf', cells_per_page: 2, price_suffix: '/=', darkness: 30 },
      ...{ page_left_margin: 1.5, variant_name_y_position: 0, expiry_date_y_position: 11.5 },
    },
  ])
})

test('a branch keeps one default, also among templates that the server does not know yet', async () => {
  const listed = async () =>
    (await getTemplatesLocal()).map(one => one.template_name + (one.is_default ? '*' : ''))
  for (const template_name of 'AB') await saveTemplateLocal({ template_name, is_default: true })
  // B was saved last as default, which took the mark from A, so B is listed first.
  const [b = '', a = ''] = (await getTemplatesLocal()).map(one => one.key)
  await expect(setDefaultTemplateLocal('gone')).rejects.toThrow('Template not found')
  await expect(deleteTemplateLocal(b)).rejects.toThrow('Cannot delete default template')
  expect(await listed()).toEqual(['B*', 'A'])
  await setDefaultTemplateLocal(a)
  // Only the name is given: A becomes C and stays the default that the line before made it.
  await saveTemplateLocal({ template_name: 'C' }, a)
  await deleteTemplateLocal(b)
  expect(await listed()).toEqual(['C*'])
})
