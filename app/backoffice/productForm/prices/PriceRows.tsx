import { useProductForm } from '../state/store'
import { CostCalculationRow } from './CostCalculationRow'
import { SalePriceCalculationRow } from './SalePriceCalculationRow'

/** What a product costs and what it sells for, as far as the field settings show it. */
export function PriceRows() {
  const { fieldSettings } = useProductForm('fieldSettings')
  return (
    <>
      {fieldSettings.costCalc && <CostCalculationRow />}
      {fieldSettings.priceCalc && <SalePriceCalculationRow />}
    </>
  )
}
