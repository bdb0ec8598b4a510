-- Every refund and exchange asks what has come back of its bill before.
create index exchange_tokens_sale on exchange_tokens (business_id, (data->>'sale_id'));
