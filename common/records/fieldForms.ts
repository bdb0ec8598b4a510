// Written by scripts/fieldForms.js from the declarations in fields/. Run it after a change there.
// biome-ignore format: one to a line
export const FIELD_FORMS = {
  'bank_account_profiles.account_details':
    'account_holder_name:t account_holder_type:t account_number:t bank_name:t branch:t has_cheque_book:y supplier_id:n supplier_local_id:t supplier_name:t',
  'cash_registers.cash_ins':
    'amount:nt bill_id:n cash_breakdown:s closed_no:n created_at:t created_by:n held_until:t late_no:n local_id:t made_at:t method:t notes:t reason:t sent_by:n',
  'cash_registers.cash_outs':
    'amount:nt bill_id:n cash_breakdown:s closed_no:n created_at:t created_by:n held_until:t late_no:n local_id:t made_at:t method:t notes:t reason:t sent_by:n',
  'cash_registers.count_changes':
    'adjustment:n at:t before:s by:n by_name:t cash_count:n counted_by:n former_count:n held:n missing:n no:n right:t',
  'cash_registers.deleted_entries':
    'amount:nt bill_id:n cash_breakdown:s closed_no:n created_at:t created_by:n held_until:t late_no:n local_id:t made_at:t method:t notes:t reason:t sent_by:n',
  'cash_registers.ended_parts':
    'amount:nt bill_id:n cash_breakdown:s closed_no:n created_at:t created_by:n held_until:t late_no:n local_id:t made_at:t method:t notes:t reason:t sent_by:n',
  'cash_registers.held_sums':
    'no:n sum:n',
  'cash_registers.other_takings':
    'amount:nt bill_id:n cash_breakdown:s closed_no:n created_at:t created_by:n held_until:t late_no:n local_id:t made_at:t method:t notes:t reason:t sent_by:n',
  'customer_payments.first_sum':
    'amount:n changed_at:t changed_by_name:t payment_method:t',
  'customers.first_sum':
    'amount:n changed_at:t changed_by_name:t payment_method:t',
  'customers.opening_changes':
    'by:n customer_name:t day:t less:n no:n phone:t',
  'employee_loans.repayments':
    'advance_payment_ref:nt amount:n created_at:t due_date:t id:t notes:t original_amount:n paid_at:t parent_id:t payment_date:t seq:n status:t type:t',
  'employees.allowances':
    'allowance_name:t amount:n name:t',
  'employees.increments':
    'amount:n date:t note:t',
  'expenses.first_sum':
    'amount:n changed_at:t changed_by_name:t payment_method:t',
  'pos_v3_payment_methods.extra_ledger_accounts':
    'deduct_salary:y deduct_supplier_payment:y fixed_amount:n ledger_account_id:n',
  'sales.cart':
    '_local_deleted:y _local_product_unresolved:nty _local_stock_applied:nty _local_updated:y _local_updated_at:t barcode:t branch_id:nt business_id:nt category:t category_id:nt category_name:t code:t cost_price:nt created_at:t created_by:nt deleted_at:t discount_amount:nt display_price:nt exchange_line_id:t exchange_original_bill:t exchange_sale_item_id:nt exchange_token_id:nt gift_voucher_code:t id:nt is_charge:nty is_exchange:nty is_exchange_return:nty is_quick_item:nty is_refund:nty item_code:t line_cost:nt line_profit:nt line_total:nt local_id:t local_sale_id:t name:t pk:t price:nt product_code:t product_id:nt product_name:t qty:nt quantity:nt refund_original_sale_id:nt refund_original_sale_item_id:nt refund_original_sale_number:t sale_id:nt sale_number:t selling_price:nt server_id:nt skip_stock_movement:nty source_product_id:nt status:t stock_after:nt stock_before:nt supplier_id:nt unit_price:nt updated_at:t variant:t variantName:t variant_name:t warranty:t',
  'sales.cart_data':
    '_local_deleted:y _local_product_unresolved:nty _local_stock_applied:nty _local_updated:y _local_updated_at:t barcode:t branch_id:nt business_id:nt category:t category_id:nt category_name:t code:t cost_price:nt created_at:t created_by:nt deleted_at:t discount_amount:nt display_price:nt exchange_line_id:t exchange_original_bill:t exchange_sale_item_id:nt exchange_token_id:nt gift_voucher_code:t id:nt is_charge:nty is_exchange:nty is_exchange_return:nty is_quick_item:nty is_refund:nty item_code:t line_cost:nt line_profit:nt line_total:nt local_id:t local_sale_id:t name:t pk:t price:nt product_code:t product_id:nt product_name:t qty:nt quantity:nt refund_original_sale_id:nt refund_original_sale_item_id:nt refund_original_sale_number:t sale_id:nt sale_number:t selling_price:nt server_id:nt skip_stock_movement:nty source_product_id:nt status:t stock_after:nt stock_before:nt supplier_id:nt unit_price:nt updated_at:t variant:t variantName:t variant_name:t warranty:t',
  'sales.gift_voucher_sales':
    'amount:n code:t discount_percent:n expiry_count:n expiry_unit:t',
  'sales.items':
    '_local_deleted:y _local_product_unresolved:nty _local_stock_applied:nty _local_updated:y _local_updated_at:t barcode:t branch_id:nt business_id:nt category:t category_id:nt category_name:t code:t cost_price:nt created_at:t created_by:nt deleted_at:t discount_amount:nt display_price:nt exchange_line_id:t exchange_original_bill:t exchange_sale_item_id:nt exchange_token_id:nt gift_voucher_code:t id:nt is_charge:nty is_exchange:nty is_exchange_return:nty is_quick_item:nty is_refund:nty item_code:t line_cost:nt line_profit:nt line_total:nt local_id:t local_sale_id:t name:t pk:t price:nt product_code:t product_id:nt product_name:t qty:nt quantity:nt refund_original_sale_id:nt refund_original_sale_item_id:nt refund_original_sale_number:t sale_id:nt sale_number:t selling_price:nt server_id:nt skip_stock_movement:nty source_product_id:nt status:t stock_after:nt stock_before:nt supplier_id:nt unit_price:nt updated_at:t variant:t variantName:t variant_name:t warranty:t',
  'sales.partial_payments':
    'amount:n amount_applied:n created_at:t is_earlier:y local_id:t method:t register_number:t sent_by:n voucher_code:t was_held:y',
  'sales.payments':
    'amount:n amount_applied:n created_at:t is_earlier:y local_id:t method:t register_number:t sent_by:n voucher_code:t was_held:y',
  'timecards.allowances':
    'allowance_name:t amount:n name:t',
  'timecards.payroll_settings':
    'break_enabled:y break_hours:n calculate_ot_after:n ot_enabled:y ot_mode:t regular_work_hours:n',
  'timecards.product_items':
    'id:nt item_id:nt product_name:t quantity:n rate:n',
  'transactions.first_sum':
    'amount:n changed_at:t changed_by_name:t payment_method:t',
  accounts:
    'account_code:t account_name:t account_type:t current_balance:n description:t monthly_limit:n opening_balance:n status:t weekly_limit:n',
  bank_account_profiles:
    'account_details:st bank_id:n user_id:n',
  banks:
    'is_active:y name:t',
  barcode_sticker_settings:
    'auto_print_interval:n barcode_center_align:y barcode_enabled:y barcode_height:n barcode_rotation:t barcode_width:n barcode_x_position:n barcode_y_position:n cell_gap:n cell_height:n cell_width:n cells_per_page:n company_name_center_align:y company_name_enabled:y company_name_font_size:n company_name_height:n company_name_rotation:t company_name_show_background:y company_name_x_position:n company_name_y_position:n custom_text_center_align:y custom_text_content:t custom_text_enabled:y custom_text_font_size:n custom_text_rotation:t custom_text_x_position:n custom_text_y_position:n darkness:n display_price_center_align:y display_price_cross_out:y display_price_enabled:y display_price_font_size:n display_price_rotation:t display_price_x_position:n display_price_y_position:n expiry_date_center_align:y expiry_date_enabled:y expiry_date_font_size:n expiry_date_rotation:t expiry_date_x_position:n expiry_date_y_position:n is_default:y item_code_center_align:y item_code_enabled:y item_code_font_size:n item_code_rotation:t item_code_x_position:n item_code_y_position:n manufacture_date_center_align:y manufacture_date_enabled:y manufacture_date_font_size:n manufacture_date_rotation:t manufacture_date_x_position:n manufacture_date_y_position:n page_height:n page_left_margin:n page_top_margin:n page_width:n price_center_align:y price_enabled:y price_font_size:n price_format:t price_prefix:t price_rotation:t price_suffix:t price_x_position:n price_y_position:n product_name_center_align:y product_name_enabled:y product_name_font_size:n product_name_max_length:n product_name_rotation:t product_name_show_item_code:y product_name_x_position:n product_name_y_position:n show_first_sticker_dot:y speed:n template_name:t variant_name_center_align:y variant_name_enabled:y variant_name_font_size:n variant_name_rotation:t variant_name_x_position:n variant_name_y_position:n',
  carried:
    '_local_deleted:y _local_updated:y _local_updated_at:t branch_id:nt business_id:nt created_at:t created_by:nt deleted_at:t id:nt local_id:t pk:t server_id:nt updated_at:t',
  cash_registers:
    'actual_balance:nt actual_cash:nt booked_from:t card_sales:nt cash_after_close:nt cash_breakdown:st cash_denominations:st cash_difference:nt cash_from_sales:nt cash_in_hand:nt cash_in_total:nt cash_ins:lt cash_out_total:nt cash_outs:lt cash_refund_amount:nt cash_register_id:nt cashier_id:nt cashier_name:t close_postings:s closed_at:t closed_by:n closed_no:n closed_stretch:t closed_uncounted:y closing_balance:nt closing_cash:nt closing_notes:t closing_notes_breakdown:st count_changes:l counted_at:t credit_sales_count:nt customer_cash_payments_total:nt deleted_entries:lt denomination_counts:st difference:nt edited_bills_count:nt employee_id:nt employee_name:t ended_parts:lt exchange_count:nt exchange_value:nt expected_balance:nt expected_cash:nt expenses_total:nt held_sums:l notes:t notes_breakdown:st opened_at:t opened_by:nt opened_device_id:t opened_device_name:t opening_balance:nt opening_cash:nt opening_cash_breakdown:st opening_denomination_counts:st opening_notes:t opening_notes_breakdown:st other_closes:l other_expenses_total:nt other_takings:lt recall_cash_adjustment:n recall_counted_cash:n recall_excess_cash:n recall_unbooked_cash:n recalled_at:t refund_amount:nt refunds_count:nt register_number:t salary_expenses_total:nt sales_amount:nt sales_by_method:t sales_count:nt status:t supplier_payment_expenses_total:nt total_card_sales:nt total_cash_sales:nt total_credit_sales:nt total_discount:nt total_expenses:nt total_refund_amount:nt total_refunds:nt total_sales:nt total_sales_amount:nt total_sales_count:nt user_id:nt',
  categories:
    'category_name:t description:t is_active:y parent_id:n parent_local_id:t',
  customer_payments:
    'account_id:n account_local_id:t amount:n bank_name:t cash_register_id:t check_number:t cheq_status:t created_by_name:t customer_id:n customer_local_id:t customer_name:t first_sum:s local_sale_id:t name:t notes:t payment_date:t payment_method:t pictures:l reference_number:t register_number:t sale_id:n sale_number:t status:t updated_by:n updated_by_name:t',
  customers:
    'address:t city:t credit_limit:n current_balance:n customer_code:t customer_name:t customer_type:t email:t first_sum:s is_active:y loyalty_points:n mobile:t name:t notes:t opening_balance:n opening_changes:l phone:t tax_number:t',
  employee_dayoffs:
    'dayoff_date:t dayoff_type:t employee_id:n employee_local_id:t employee_name:t end_date:t notes:t start_date:t status:t',
  employee_earnings_items:
    'product_name:t rate:n',
  employee_loans:
    'amount_edits:n due_date:t employee_id:n employee_local_id:t employee_name:t installment_amount:n installment_count:n interest_amount:n loan_date:t notes:t outstanding_amount:n paid_amount:n principal_amount:n repayments:lt status:t total_amount:n',
  employees:
    'allowances:lt basic_pay:n break_enabled:ny break_hours:n calculate_ot_after:n department:t email:t employee_code:t employee_id:t employee_name:t employee_photo:t enable_working_place:ny epf_etf_enabled:ny epf_number:t full_name:t gender:t hourly_rate:n increments:lt initial_basic_pay:n is_cashier_admin:ny is_employees_admin:ny is_pos_cashier:ny leave_per_month:n linked_user_id:n name:t nic_back:t nic_front:t ot_enabled:ny ot_mode:t ot_rate:n pay_for_products:ny pay_type:t phone:t phone_number_1:t phone_number_2:t photo_url:t pos_allow_add_stock:ny pos_allow_discount:ny pos_allow_exchange:ny pos_allow_refund:ny pos_cashier_pin_hash:t pos_max_discount_percent:n position:t qr_code:t qr_code_hash:t rate:n regular_work_hours:n salary:n status:t user_id:n',
  expenses:
    'amount:n cash_register_id:t cashier_id:n category:t description:t employee_id:n employee_local_id:t employee_name:t expense_date:t expense_number:t first_sum:s notes:t payment_method:t photo_url:t photo_urls:l receipt_number:t register_id:t register_number:t salary_payment_ref:nt supplier_id:n supplier_local_id:t supplier_name:t vendor_name:t',
  pos_v3_custom_buttons:
    'description:t display_order:nt icon:t is_active:nty is_shortcut:nty label:t user_id:nt value:nt',
  pos_v3_payment_methods:
    'commission_percent:nt display_order:n extra_ledger_accounts:lt former_codes:l is_active:y ledger_account_id:nt method_code:t method_icon:t method_name:t primary_deduct_salary:nty primary_deduct_supplier_payment:nty shortcut:t',
  pos_v3_printers:
    'auto_print:nty connection_string:t is_active:nty is_barcode_printer:nty is_default:nty paper_width:nty printer_name:t printer_type:t template_type:t',
  products:
    '_last_stock_movement_at:t _stock_snapshot_at:t _stock_updated_at:t allow_sale_out_of_stock:nty average_cost:nt barcode:t barcode_last_print_count:nt barcode_number:t barcode_sticker_batch:t barcode_sticker_count:nt barcode_sticker_status:nty brand:t category_id:nt category_local_id:t category_name:t cost_price:nt description:t display_price:nt display_profit_percent:nt expiry_date:t image_url:t initial_stock:nt is_active:nty is_favorite:nty item_code:t manufacture_date:t manufacturer:t meta_catalog_published:nty meta_facebook_posted:nty meta_instagram_posted:nty min_stock_level:nt name:t need_to_purchase:t notes:t product_images:lt product_name:t purchased_quantity:nt selling_price:nt shopfront_published:nty status:t stock:nt supplier_id:nt supplier_local_id:t supplier_name:t supplier_server_id:nt tags:lt unit:t unit_price:nt variant_name:t warranty:t',
  salary_payments:
    'advance_payment:n created_at:t employee_id:n employee_local_id:t employee_name:t loan_id:n loan_local_id:t notes:t repayment_id:t',
  sale_items:
    '_local_product_unresolved:y _local_stock_applied:y barcode:t branch_id:n business_id:n category:t category_id:nt category_name:t code:t cost_price:n discount_amount:n display_price:n exchange_line_id:t exchange_original_bill:t exchange_sale_item_id:nt exchange_token_id:nt gift_voucher_code:t is_charge:y is_exchange:y is_exchange_return:y is_quick_item:y is_refund:y item_code:t line_cost:n line_profit:n line_total:n local_id:t local_sale_id:t name:t price:n product_code:t product_id:nt product_name:t qty:n quantity:n refund_original_sale_id:nt refund_original_sale_item_id:nt refund_original_sale_number:t sale_id:n sale_number:t selling_price:n skip_stock_movement:y source_product_id:nt status:t stock_after:n stock_before:n supplier_id:n unit_price:n variant:t variantName:t variant_name:t warranty:t',
  sales:
    '_commit_id:t _local_created:y _local_stock_applied:y _moved_stock:s _peer_received:y _sale_sync_payload:s _server_sync_hold:y branch_id:n business_id:n cart:lt cart_data:lt cash_register_id:nt cashier_id:n cashier_name:t change_amount:n created_at:t created_by:n created_by_name:t customer_credit_added:n customer_due_before:n customer_id:nt customer_local_id:t customer_name:t customer_phone:t customer_server_id:nt discount:n discount_amount:n edit_count:n employee_id:nt employee_name:t exchange_token_id:nt gift_voucher_sales:lt gross_profit:n has_exchange:y held_at:t is_draft:y is_edited_sale:y is_exchange:y is_held:y is_refund:y is_undelivered:y items:lt local_id:t notes:t original_bill_data:st paid_amount:n partial_payments:lst payment_method:st payments:lst payments_data:st refund_id:nt refund_original_sale_id:nt refund_original_sale_number:t refunded_amount:n register_id:nt register_number:t sale_date:t sale_number:t session_id:nt status:t subtotal:n tax:n tax_amount:n total:n total_amount:n total_cost:n total_discount:n total_profit:n updated_at:t user_id:nt was_edited:y',
  supplier_bills:
    'bill_amount:n bill_date:t bill_id:t bill_images:l bill_number:t description:t supplier_id:n supplier_local_id:t',
  suppliers:
    'address:t city:t contact_person:t country:t credit_limit:n email:t is_active:y payment_terms:t phone:t state:t supplier_code:t supplier_name:t tax_number:t',
  timecards:
    'advance:n allowances:lt balance:n break_end:t break_hours:n break_hours_deducted:n break_start:t clock_in:t clock_out:t clocked_in_again:t employee_id:n employee_local_id:t employee_name:t epf_company:n epf_employee:n etf_company:n notes:t ot_hours:n ot_pay:n overtime_hours:n payroll_settings:st product_earnings:n product_items:lt regular_hours:n regular_pay:n status:t total_earnings:n total_hours:n work_date:t working_hours:n working_place:t',
  transactions:
    'amount:n bank_name:t cash_register_id:nt check_number:t cheq_status:t cheque_account_number:t cheque_branch:t cheque_print_batch:nt cheque_print_status:t closed_stretch:t customer_id:n customer_local_id:t customer_name:t date:t edited_by:n employee_id:n employee_local_id:t employee_name:t first_sum:s from_account_id:n from_account_local_id:t last_edited_date:t notes:t paying_account_holder:t payment_method:t pictures:l posting_key:t reference:t register_closed_at:t register_number:t status:t supplier_id:n supplier_local_id:t supplier_name:t to_account_id:n to_account_local_id:t type:t',
}
