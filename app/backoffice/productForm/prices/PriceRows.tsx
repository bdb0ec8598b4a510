import { CostCalculationRow } from './CostCalculationRow'
import { SalePriceCalculationRow } from './SalePriceCalculationRow'

/** What a product costs and what it sells for. The field settings hide only what a product can do without. */
export function PriceRows() {
  return (
    <>
      <CostCalculationRow />
      <SalePriceCalculationRow />
    </>
  )
}
