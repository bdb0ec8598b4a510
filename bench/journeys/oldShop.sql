-- Three years of a shop, the last of them with all its bills. Names in double braces are replaced before it runs.
set local synchronous_commit = off;
set local work_mem = '256MB';
set local maintenance_work_mem = '512MB';
set local jit = off;

create function pg_temp.change_no(t timestamptz) returns bigint language sql immutable as
  $$ select (extract(epoch from t) * 1000)::bigint - 1600000000000 $$;
create function pg_temp.iso(t timestamptz) returns text language sql stable as
  $$ select to_char(t at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"') $$;
create function pg_temp.ago(span interval) returns timestamptz language sql stable as
  $$ select date_trunc('milliseconds', now()) - span $$;
create function pg_temp.register_of(t timestamptz) returns text language sql stable as
  $$ select 'REG-{{branch}}-' || to_char(t, 'YYYYMMDD') || '0900000000' $$;

-- `line` is what devices compare, without the id and the time that begin it.
create temp table filled (kind text, id bigint, local_id text, at timestamptz, changed timestamptz, data jsonb, line text);

insert into filled
select 'categories', 1000000 + n, 'category-' || n, t, t, jsonb_build_object('category_name',
  (array['Grocery', 'Snacks', 'Dairy', 'Stationery', 'Hardware', 'බිස්කට්', 'தேயிலை', 'Soap', 'Toys', 'Electrical'])[1 + n % 10] || ' ' || n, 'is_active', true)
  from generate_series(1, 300) n, pg_temp.ago('1095 days') t;

insert into filled
select 'suppliers', 1001000 + n, 'supplier-' || n, t, t,
  jsonb_build_object('supplier_name', name, 'phone', '011' || lpad((n * 7919 % 10000000)::text, 7, '0'), 'is_active', true),
  concat_ws(E'\t', name, '1')
  from generate_series(1, 400) n, pg_temp.ago('1095 days') t, lateral (select 'Supplier ' || n || ' Trading (Pvt) Ltd' as name) named;

create temp table goods as
select 1100000 + n as id, t, name || ' ' || (array['50 g', '100 g', '200 g', '400 g', '1 kg', '5 kg', 'Large', 'Small', 'Red', 'Blue'])[1 + n / 7 % 10] || ' ' || n as name,
  20 + n * 37 % 1980 as price, 15 + n * 37 % 1980 * 7 / 10 as cost, n * 13 % 200 as stock, 1000001 + n % 300 as category, 1001001 + n % 400 as supplier,
  (4790000000000 + n * 97)::text as barcode, (100 + n)::text as code
  from generate_series(1, 50000) n, lateral pg_temp.ago('1095 days' - n * interval '25 minutes') t, lateral (select case n % 5
    when 3 then (array['ලංකා', 'රන්', 'සිරි', 'සුදු'])[1 + n % 4] || ' ' || (array['තේ', 'සබන්', 'බිස්කට්', 'පොත', 'කිරි', 'සහල්', 'සීනි'])[1 + n / 5 % 7]
    when 4 then (array['ஸ்ரீ', 'நல்ல', 'புதிய', 'தங்க'])[1 + n % 4] || ' ' || (array['தேயிலை', 'சோப்பு', 'அரிசி', 'பால்', 'சர்க்கரை', 'மிளகு'])[1 + n / 5 % 6]
    else (array['Ceylon', 'Lotus', 'Golden', 'Fresh', 'Sunrise', 'Harbour', 'Royal', 'Ocean', 'Green', 'Lanka', 'Morning'])[1 + n % 11] || ' ' ||
      (array['Tea', 'Soap', 'Biscuit', 'Notebook', 'Milk Powder', 'Rice', 'Sugar', 'Pepper', 'Battery', 'Bulb', 'Pen', 'Noodles', 'Shampoo'])[1 + n / 3 % 13]
    end as name) named;
create unique index on goods (id);

insert into filled
select 'products', id, 'product-' || id, t, t,
  jsonb_build_object('product_name', name, 'item_code', code, 'barcode', barcode, 'category_id', category, 'supplier_id', supplier, 'unit', 'pcs', 'stock', stock,
    'average_cost', cost, 'selling_price', price, 'min_stock_level', 10, 'is_active', true, 'created_by', {{user}}, 'barcode_sticker_status', 'printed',
    'barcode_sticker_count', 0, '_stock_updated_at', pg_temp.iso(t)),
  concat_ws(E'\t', code, barcode, name, '', '', category, supplier, 'pcs', stock, cost, price, '', 10, '', '', '', '', '', '', '', 'printed', 0, '', '', '', '1',
    '', '', '', '', '', '', '', '', '', {{user}})
  from goods;

insert into filled
select 'customers', 1200000 + n, 'customer-' || n, t, t,
  jsonb_build_object('customer_name', name, 'phone', phone, 'customer_code', 'CUST' || n, 'customer_type', 'regular', 'credit_limit', 0, 'current_balance', 0,
    'opening_balance', 0, 'loyalty_points', 0, 'is_active', true),
  concat_ws(E'\t', name, phone, '1')
  from generate_series(1, 8000) n, lateral pg_temp.ago('1090 days' - n * interval '3 hours') t, lateral (select
    (array['Nimal', 'Kamala', 'Ruwan', 'නිමල්', 'கந்தசாமி', 'Fathima', 'Suresh'])[1 + n % 7] || ' ' ||
    (array['Perera', 'Silva', 'Fernando', 'පෙරේරා', 'Rajah', 'Nazeer'])[1 + n / 7 % 6] || ' ' || n as name, '077' || lpad((n * 1237 % 10000000)::text, 7, '0') as phone) named;

insert into filled
select 'cash_registers', 1300000 + n, 'register-' || n, opened, closed,
  jsonb_build_object('status', 'closed', 'cashier_id', {{user}}, 'opened_by', {{user}}, 'user_id', {{user}}, 'register_number', pg_temp.register_of(opened),
    'cash_register_id', pg_temp.register_of(opened), 'opened_at', pg_temp.iso(opened), 'closed_at', pg_temp.iso(closed), 'closed_by', {{user}},
    'closed_stretch', pg_temp.register_of(opened) || '@opening', 'opening_cash', 10000, 'opening_balance', 10000, 'closing_cash', 150000, 'expected_cash', 150000,
    'expected_balance', 150000, 'actual_cash', 150000, 'actual_balance', 150000, 'cash_difference', 0, 'difference', 0, 'sales_count', 274, 'sales_amount', 190000,
    'total_sales_count', 274, 'total_sales_amount', 190000, 'total_cash_sales', 140000, 'cash_from_sales', 140000, 'card_sales', 50000, 'total_card_sales', 50000),
  concat_ws(E'\t', 'closed', {{user}}, left(pg_temp.iso(closed), 19))
  from generate_series(1, 1100) n, lateral (select date_trunc('day', now()) - n * interval '1 day' as day) days,
    lateral (select day + interval '2 hours 30 minutes' as opened, day + interval '15 hours' as closed) times;

-- 274 bills a day. The newest has the highest id.
create temp table bills as
select 10000000 + ({{bills}} - n) * 32 as id, {{bills}} - n as number, (array[1, 2, 3, 4, 5, 5])[1 + n % 6] as lines,
  date_trunc('day', now()) - n / 274 * interval '1 day' + interval '2 hours 30 minutes' + (273 - n % 274) * interval '157 seconds' as t,
  case when n % 5 = 0 then 1200001 + n * 31 % 8000 end as customer, case when n % 20 = 0 then 'credit_sale' when n % 4 = 1 then 'card' else 'cash' end as method
  from generate_series(0, {{bills}} - 1) n;
create temp table lines as
select bills.id as bill, number, bills.t as sold_at, k, goods.*, 1 + (bills.id / 32 + k) % 3 as quantity
  from bills cross join generate_series(1, lines) k cross join lateral (select 1100001 + floor(power(hashint8(bills.id + k)::numeric / 4294967296 + 0.5, 2) * 50000)::int as product) chosen
  join goods on goods.id = product;
create temp table totals as
select bill, sum(price * quantity) as total, sum(cost * quantity) as cost from lines group by bill;
analyze bills, lines, totals;

insert into filled
select 'sales', id, 'bill-' || id, t, t,
  jsonb_build_object('sale_number', number::text, 'status', 'completed', 'payments', jsonb_build_array(jsonb_build_object('amount', total, 'method', method)),
    'payment_method', method, 'subtotal', total, 'total_amount', total, 'paid_amount', total, 'discount_amount', 0, 'tax_amount', 0, 'change_amount', 0,
    'total_cost', cost, 'gross_profit', total - cost, 'total_profit', total - cost, 'is_refund', false, 'is_exchange', false, 'refund_id', null, 'notes', null,
    'cashier_id', {{user}}, 'created_by', {{user}}, 'cashier_name', 'Owner', 'customer_id', customer, 'customer_name', 'Customer ' || customer, 'customer_phone', null,
    'cash_register_id', pg_temp.register_of(t)),
  concat_ws(E'\t', number, total, 'completed', total)
  from bills join totals on bill = id;

insert into filled
select 'sale_items', bill + k, 'bill-' || bill || '-item-' || k - 1, sold_at, sold_at,
  jsonb_build_object('sale_id', bill, 'sale_number', number::text, 'status', 'active', 'product_id', id, 'product_name', name, 'item_code', code,
    'category_id', category, 'supplier_id', supplier, 'quantity', quantity, 'unit_price', price, 'line_total', price * quantity, 'cost_price', cost,
    'line_cost', cost * quantity, 'line_profit', (price - cost) * quantity, 'discount_amount', 0, 'stock_before', stock + quantity, 'stock_after', stock,
    'variant_name', null, 'warranty', null, 'is_charge', false, 'is_refund', false, 'is_exchange', false, 'is_quick_item', false, 'is_exchange_return', false,
    'exchange_line_id', null, 'exchange_token_id', null, 'skip_stock_movement', false),
  concat_ws(E'\t', bill, id, quantity, price, price * quantity, supplier)
  from lines;

insert into filled
select 'stock_movements', bill + 10 + k, null, sold_at, sold_at,
  jsonb_build_object('product_id', id, 'movement_id', 'SALE-' || bill || '-' || k, 'movement_type', 'out', 'quantity', quantity, 'stock_before', stock + quantity,
    'stock_after', stock, 'cost', cost, 'average_cost_before', cost, 'average_cost_after', cost, 'notes', 'POS Sale #' || number, 'created_by', {{user}}),
  concat_ws(E'\t', id, quantity, 'out', stock + quantity, stock)
  from lines;

insert into filled
select 'sale_payments', id + 8, null, t, t, jsonb_build_object('sale_id', id, 'amount', total, 'method', method, 'payment_method', method),
  concat_ws(E'\t', id, total, method)
  from bills join totals on bill = id;

insert into filled
select 'supplier_bills', 1400000 + n, 'supplier-bill-' || n, t, t,
  jsonb_build_object('bill_id', 'SB-' || n, 'bill_number', 'Bill-' || n, 'bill_date', left(pg_temp.iso(t), 10), 'bill_amount', 5000 + n * 7 % 90000,
    'supplier_id', 1001001 + n % 400, 'supplier_local_id', 'supplier-' || 1 + n % 400)
  from generate_series(1, 5000) n, lateral pg_temp.ago('1095 days' - n * interval '315 minutes') t;

insert into filled
select 'stock_movements', 1500000 + n * 10 + k, 'receipt-' || n || '-' || k, at, at,
  jsonb_build_object('product_id', id, 'movement_type', 'in', 'quantity', 20, 'stock_before', stock - 20, 'stock_after', stock, 'cost', cost,
    'average_cost_before', cost, 'average_cost_after', cost, 'notes', 'Received', 'bill_id', 1400000 + n, 'supplier_id', 1001001 + n % 400, 'created_by', {{user}}),
  concat_ws(E'\t', id, 20, 'in', stock - 20, stock)
  from generate_series(1, 5000) n cross join generate_series(0, 9) k cross join lateral pg_temp.ago('1095 days' - n * interval '315 minutes') at
  join goods on goods.id = 1100001 + (n * 10 + k) % 50000;

insert into filled
select 'accounts', 1600000 + n, 'account-' || n, t, t,
  jsonb_build_object('status', 'active', 'account_name', 'Bank account ' || n, 'account_type', 'Asset', 'current_balance', 100000 * n, 'opening_balance', 100000 * n)
  from generate_series(1, 10) n, pg_temp.ago('1095 days') t;

insert into filled
select 'expenses', 1700000 + n, 'expense-' || n, t, t,
  jsonb_build_object('notes', 'Monthly costs ' || n, 'amount', 100 + n * 13 % 9000, 'payment_method', 'cash', 'expense_date', pg_temp.iso(t), 'expense_number', 'EXP-' || n,
    'category', (array['Electricity', 'Water', 'Transport', 'Tea and meals', 'Repairs'])[1 + n % 5], 'cashier_id', {{user}}, 'created_by', {{user}},
    'register_id', pg_temp.register_of(t), 'register_number', pg_temp.register_of(t), 'cash_register_id', pg_temp.register_of(t))
  from generate_series(1, 10000) n, lateral pg_temp.ago(n * interval '157 minutes') t;

insert into filled
select 'transactions', 1800000 + n, 'transaction-' || n, t, t,
  jsonb_build_object('type', (array['Payment', 'Transfer', 'Expense', 'Income'])[1 + n % 4], 'date', left(pg_temp.iso(t), 10), 'amount', 1000 + n * 17 % 90000,
    'status', case when n < 60 then 'Pending' else 'Completed' end, 'payment_method', (array['Cash', 'Bank Transfer', 'Check'])[1 + n % 3], 'created_by', {{user}})
  || case when n % 4 < 3 then jsonb_build_object('from_account_id', 1600001 + n % 10) else '{}' end
  || case when n % 4 in (1, 3) then jsonb_build_object('to_account_id', 1600001 + (n + 1) % 10) else '{}' end
  || case when n % 4 = 0 then jsonb_build_object('supplier_id', 1001001 + n % 400, 'supplier_name', 'Supplier ' || 1 + n % 400 || ' Trading (Pvt) Ltd') else '{}' end
  from generate_series(1, 10000) n, lateral pg_temp.ago(n * interval '157 minutes') t;

insert into filled
select 'customer_payments', 1850000 + n, 'customer-payment-' || n, t, t,
  jsonb_build_object('customer_id', 1200001 + n * 31 % 8000, 'amount', 500, 'payment_method', 'cash', 'payment_date', left(pg_temp.iso(t), 10), 'created_by', {{user}})
  from generate_series(1, 5000) n, lateral pg_temp.ago(n * interval '315 minutes') t;

insert into filled
select 'employees', 1900000 + n, 'employee-' || n, t, t,
  jsonb_build_object('name', 'Employee ' || n, 'full_name', 'Employee ' || n, 'employee_code', 'E' || n, 'status', 'active', 'qr_code', '&employee' || n,
    'pay_type', 'monthly', 'salary', 50000, 'basic_pay', 50000, 'initial_basic_pay', 50000)
  from generate_series(1, 30) n, pg_temp.ago('1095 days') t;

insert into filled
select 'timecards', 1910000 + day * 30 + n, 'timecard-' || day || '-' || n, t, t,
  jsonb_build_object('employee_id', 1900000 + n, 'employee_local_id', 'employee-' || n, 'employee_name', 'Employee ' || n, 'work_date', left(pg_temp.iso(t), 10),
    'clock_in', pg_temp.iso(t), 'clock_out', pg_temp.iso(t + interval '9 hours'), 'status', 'clocked_out')
  from generate_series(1, 30) n, generate_series(1, 1095) day,
    lateral (select date_trunc('day', now()) - day * interval '1 day' + interval '2 hours 30 minutes' as t) times
 where day % 7 <> 0;

insert into records (kind, business_id, branch_id, id, local_id, created_at, updated_at, changed_at, created_no, change_no, data, fingerprint)
select kind, {{business}}, {{branch}}, id, local_id, at, changed, changed, pg_temp.change_no(at), pg_temp.change_no(changed), data,
  id || E'\t' || left(pg_temp.iso(changed), 19) || E'\t' || line
  from filled order by kind, id;

update records set change_no = pg_temp.change_no(changed_at), created_no = pg_temp.change_no(changed_at)
 where business_id = {{business}} and id < 1000000;
update change_counters set last_no = greatest(pg_temp.change_no(now()), (select max(change_no) from records where business_id = {{business}})) + 1000,
  last_time = greatest(now(), (select max(changed_at) from records where business_id = {{business}}))
 where business_id = {{business}};
select setval('record_ids', 20000000);
