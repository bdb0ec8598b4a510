/*
 * Builds a standard home from the shop's data: a welcome banner, category tiles and the product
 * list. The banner's button and "See all" call browse, while a tile sets the category filter.
 * Setting that filter makes CataloguePage replace this home with BrowseView. The list below shares
 * its products and paging with the rest of the catalogue through the catalogue state.
 */
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { bag } from '../../ui/controls/icons'
import { Notice } from '../parts/Notice'
import { Emblem, initialOf, Photo } from '../parts/Photo'
import { WIDTH } from '../parts/SubPage'
import { browse, filterCatalogue, useCatalogue } from '../state/catalogue'
import { useShop } from '../state/shop'
import { ProductList } from './ProductList'

/**
 * Eight tiles fill two rows of the four-column grid, or a single row where the grid has eight
 * columns.
 */
const MOST_CATEGORIES = 8
/** Twelve pale colours round the circle, neighbours far apart. */
const tintAt = (position: number) => `oklch(0.92 0.06 ${(270 + position * 150) % 360})`
/**
 * Passes the same 'all' and empty value that BrowseView puts into the collection for its "All"
 * chip.
 */
const browseAll = () => browse('all', '')

/** The home of a shop that has published no design. */
export function ShopHomePage() {
  const { shop, storeName, homeCategories } = useShop()
  // Products are those held so far and total is the full count, which is why the banner uses total
  // and the list heading names both. At a total of 0 the banner shows a general line instead of "0
  // products available".
  const { products, total } = useCatalogue()
  // The tint of a tile depends on its position, not on its category. Positions 0, 1 and 2 get the
  // hues 270, 60 and 210, as 420 and 570 wrap at 360. The hues repeat after twelve steps, so the
  // eight tiles all differ. The tint shows behind the category's initial when Photo uses its
  // placeholder. The list gets the products unfiltered, since this home appears only while no
  // search is set.
  return (
    <div className={classes(WIDTH, 'grid grid-cols-1 gap-8 py-3 sm:py-5')}>
      <section className="flex items-center justify-between gap-4 rounded-card bg-linear-135 from-accent to-accent/80 p-6 text-on-accent sm:p-12">
        <div className="grid justify-items-start gap-1">
          <p>Welcome to</p>
          <h1 className="text-2xl leading-tight font-semibold sm:text-3xl">{storeName}</h1>
          <p>{total > 0 ? `${total.toLocaleString()} products available` : 'Shop the best products'}</p>
          <Button size="lg" className="mt-4 bg-on-accent text-accent" onClick={browseAll}>
            Shop All Products →
          </Button>
        </div>
        <Emblem
          name={storeName}
          logo={shop.logo_url}
          className="w-16 bg-on-accent/20 text-2xl sm:w-32 sm:text-3xl"
        />
      </section>
      {homeCategories.length > 0 && (
        <section className="grid gap-3">
          <div className="flex items-center justify-between">
            <h2 className="text-xl font-semibold">Shop by Category</h2>
            <Button variant="ghost" onClick={browseAll}>
              See all
            </Button>
          </div>
          <div className="grid grid-cols-4 items-start gap-3 sm:gap-5 wide:grid-cols-8">
            {homeCategories
              .slice(0, MOST_CATEGORIES)
              .map(({ id, name, product_count, image_url }, position) => (
                <button
                  key={id}
                  type="button"
                  className="grid text-sm"
                  onClick={() => filterCatalogue({ category: id })}
                >
                  <span
                    className="mb-1.5 overflow-hidden rounded-card"
                    style={{ background: tintAt(position) }}
                  >
                    <Photo
                      address={image_url}
                      className="w-full text-2xl font-semibold"
                      placeholder={<span aria-hidden="true">{initialOf(name)}</span>}
                    />
                  </span>
                  <span className="line-clamp-2 font-medium">{name}</span>
                  <span className="text-muted">{product_count}</span>
                </button>
              ))}
          </div>
        </section>
      )}
      <section className="grid grid-cols-1 gap-4">
        <div className="flex items-baseline justify-between gap-3">
          <h2 className="text-xl font-semibold">All Products</h2>
          <p className="text-sm text-muted">
            {products.length} of {total} loaded
          </p>
        </div>
        <ProductList
          shown={products}
          empty={<Notice icon={bag} title="No products yet" text="Check back soon" />}
        />
      </section>
    </div>
  )
}
