export const PILOT_PLAN = `# Vessim Freight: rollout plan

Two depots have used Halvorn for four weeks. Ada Vessim decides on the rollout at the pilot review.

## What the pilot showed

| Measure | Before | Week four |
| --- | ---: | ---: |
| Late arrivals a week | 11 | 4 |
| Time to plan a day | 95 min | 40 min |
| Calls from drivers a day | 31 | 18 |

## Still open

- **Security**: their team hasn't had its answers on where the data is kept.
- **Drivers**: Ada doubts that they will open a second app.
- **Size**: she hasn't named the number of depots.

## Proposed steps

1. Send the security answers this week.
2. Try the driver view with five drivers on the northern runs.
3. Agree on the depots and the price, and start in March.
`

export const SECURITY_ANSWERS = `# Ostrel Health: security answers

**Where is the data kept?** In the customer's own region, encrypted at rest and in transit.

**Who can read it?** Only the people whom their administrator has invited. Our support needs a grant that expires after a day.

**How long does it stay after the contract ends?** Thirty days, for export. Then it is deleted, backups included.
`

export const RENEWAL_TERMS = `Pellowby Foods renews forty seats for twelve months.

Last year's price holds if they sign before March. Each further seat is billed from the month in which it is added.
`

export const PIPELINE_QUERY = `\`\`\`sql
select account, stage, amount, close_date
from deals
where stage not in ('won', 'lost')
  and close_date < date_trunc('quarter', now()) + interval '3 months'
order by amount desc;
\`\`\`
`

export const ONE_PAGER = `## Plan a day's routes in forty minutes

Halvorn takes your orders, drivers and depots, and gives each driver a route in the app that they already use.

- Fewer late arrivals from the second week on
- No new hardware
- A pilot with two depots takes one afternoon to set up
`

export const CALL_PREP_SKILL = `---
name: call-prep
description: Prepares a one-page brief before a customer call.
metadata:
  author: Mara Whitlock
  version: "2"
---

# Call prep

1. Read the last call's summary and the open deal.
2. List what we promised, and whether it has been done.
3. Suggest three questions, the most important first.
`

export const PRICING_GUIDE = `# Answering pricing objections

Ask what the price is compared with before you defend it.

## "A seat costs the same whether we use it or not"

Offer the occasional seat for anybody who signs in on fewer than five days a month.

## "It isn't in this year's budget"

Start with fewer depots now, and fix the price of the others for twelve months.

> Any discount above ten percent goes through Idris first.
`

export const SITE_VISIT_TRANSCRIPT = `[Mara Whitlock] [00:00:04]: Thanks for showing us around, Jonas. How do you plan the routes today?
[Jonas Tindral] [00:00:12]: In a spreadsheet. Two people start planning the routes at five every morning.
[Jonas Tindral] [00:00:21]: When a driver calls in sick, the planning starts over.
[Mara Whitlock] [00:00:30]: How often does that happen?
[Jonas Tindral] [00:00:34]: Twice a week in winter. Those days we leave an hour late.
[Mara Whitlock] [00:00:47]: Who else would have to be convinced?
[Jonas Tindral] [00:00:53]: My sister runs the finances, and she'll want to see numbers.
[Mara Whitlock] [00:01:05]: I'll work out your savings from last month's routes, and bring them to our next call.`

export const SITE_VISIT_SUMMARY = `## Summary

Tindral plans its routes by hand every morning. A sick driver means starting over, which happens twice a week in winter and delays the fleet by an hour.

## Who decides

Jonas runs operations and is in favour. His sister runs the finances and wants numbers first.

## Next steps

- **Mara**: work out the savings from last month's routes.
- **Jonas**: bring his sister to the next call.
`
