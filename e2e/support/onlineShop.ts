/*
 * Opens a shop's online storefront through the server's API and answers the requests for its
 * product pictures inside the browser. The settings go first, then one category, then the
 * products, which need the id that the server gave the category.
 */
import { setTimeout } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import type { OtherDevice } from './otherDevice'

/** Opens the online shop with these products in it. Gives its path and their ids. */
export async function openOnlineShop(office: OtherDevice, products: Record<string, unknown>[]) {
  // The business id keeps the slugs of several shops on one server apart.
  const slug = `lotus-${office.place.business_id}`
  await office.manageShop('settings', {
    shopfront_enabled: true,
    shopfront_slug: slug,
    shop_name: 'Lotus Home & Pantry',
    shop_address: '5 Lake Road',
    shop_phone: '081 222 3344',
    shop_whatsapp: '077 123 4567',
    packing_charge: 50,
    free_delivery_above: 5000,
    delivery_options: [{ id: 'courier', name: 'Courier', charge: 300, description: '2–4 business days' }],
    payment_options: [{ id: 'bank', name: 'Bank Transfer', icon: '🏦', instructions: 'Account 1002003004' }],
  })
  const { category: category_id } = await office.push([
    { entity: 'category', action: 'create', local_id: 'category', data: { category_name: 'Pantry' } },
  ])
  // A product's own fields come last and so replace these defaults. Its pictures end in a hue: the
  // second product, at index 1, gets 67 and 87.
  const ids = await office.push(
    products.map((fields, index) => ({
      entity: 'product',
      action: 'create',
      local_id: `shown-${index}`,
      data: {
        shopfront_published: true,
        selling_price: 150,
        initial_stock: 10,
        category_id,
        product_images: [1, 2].map(side => `https://pictures.example/${index * 47 + side * 20}`),
        ...fields,
      },
    })),
  )
  // Read by local id, so the ids stand in the order of `products`, whatever order the server
  // answers in.
  return { slug, path: `/app/store/${slug}`, ids: products.map((_, index) => ids[`shown-${index}`] ?? 0) }
}

/** The products' pictures: each in the colour that its address names, and higher than wide. */
export const servePictures = (page: Page, afterMs = 0) =>
  page.route('https://pictures.example/*', async route => {
    const hue = route.request().url().split('/').at(-1)
    // Only the pictures are held back by this, not the rest of the page.
    await setTimeout(afterMs)
    await route.fulfill({
      contentType: 'image/svg+xml',
      body: `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="800" style="background:hsl(${hue} 40% 85%)">
        <rect x="190" y="230" width="220" height="340" rx="40" fill="hsl(${hue} 45% 45%)"/></svg>`,
    })
  })
