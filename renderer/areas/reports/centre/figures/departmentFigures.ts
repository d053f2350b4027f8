/*
 * Turns the raw answer to a department's report into a FigureSet: rows of tiles, and cards that
 * hold a table or a summary. Control enters at departmentFigures, which passes the monthly clinic
 * reports on to clinicMonth, looks other ids up in VIEWS, and uses boardFigures for an id with no
 * entry. A view receives its data as unknown and reads it by places, texts that name alternatives
 * between › signs, since one figure can stand under several names. Where the answer may lack a
 * figure, several views count it from the rows that came and hand it to the tile as `or`.
 */
import { fromBloodComponentCode, fromBloodGroupCode } from '#areas/laboratory/vocabulary';
import { asText, type Fields, inside } from '#core/kit/answers';
import { dateOnly, today } from '#core/kit/dates';
import { monthOf, weekOf } from '#core/kit/periods';
import {
  anyListAt,
  boardFigures,
  dayOr,
  type FigureSet,
  firstAt,
  hasFields,
  inPlainWords,
  listAt,
  nameIn,
  plainRows,
  tableIfAny,
  tableOr,
  tile,
} from './figureSet';
import { clinicMonth, clinicVisits, specimens, theatreBookings, tuberculosisRegister } from './returnFigures';

/**
 * The data stays unknown here, so a view has to go through inside, firstAt or a list helper before
 * it can read a field.
 */
type Figures = (data: unknown) => FigureSet;

/**
 * Builds a set with one row of tiles at most; an empty list gives no row at all instead of an
 * empty one. The cards are rest arguments, so a view can spread an empty array where a card does
 * not apply.
 */
const set = (tiles: FigureSet['tiles'][number], ...cards: FigureSet['cards']): FigureSet => ({
  tiles: tiles.length > 0 ? [tiles] : [],
  cards,
});

const emergencyStatistics: Figures = data => {
  const { waitTimes } = inside(data);
  const board = listAt(inside(data).board, ' › board');
  // The board may be a list or a record that holds one deeper down. The second reading is tried
  // when the first finds no rows, and its places start from the board, not from the whole answer.
  const rows = board.length > 0 ? board : anyListAt(inside(data).board, 'board › patients › items');
  // Tiles and card are decided apart: the tiles need wait times, the card prefers the board's
  // rows. Without rows the card sums up the wait times, or the whole answer when those are null or
  // undefined.
  return {
    tiles: hasFields(waitTimes)
      ? [
          [
            tile(data, 'Avg Wait (min)', 'waitTimes.avgWaitMinutes › waitTimes.average', { tone: 'blue' }),
            tile(data, 'P90 Wait (min)', 'waitTimes.p90'),
            tile(data, 'Over Target', 'waitTimes.overTarget › waitTimes.breaches', { tone: 'red' }),
            tile(data, 'Total Visits', 'waitTimes.totalVisits › waitTimes.total'),
          ],
        ]
      : [],
    cards: [
      rows.length > 0
        ? { title: 'A&E Board', rows: plainRows(rows), of: 'board' }
        : { title: 'A&E Statistics', summary: waitTimes ?? data, of: 'waitTimes' },
    ],
  };
};

const emergencyWaits: Figures = data => {
  const hours = listAt(data, 'hourly › byHour › breakdown › ');
  // Takes the first of the three that is a number. The test is on the type and not on truth, so a
  // wait of 0 minutes counts as a value, while a number sent as text is passed over.
  const minutesOf = ({ avgWaitMinutes, average, value }: Fields) =>
    [avgWaitMinutes, average, value].find(each => typeof each === 'number') as number | undefined;
  // One row with a numeric hour is enough to treat the list as hourly. It then goes out as
  // waitsByHour and the table is left out, so the same rows are not shown twice.
  const isByHour = hours.some(({ hour }) => typeof hour === 'number');
  // In the hourly form a row without a usable number gets null minutes, so the hour keeps its
  // place: { hour: 3, average: 12 } becomes { hour: 3, minutes: 12 }, and { hour: 4 } becomes {
  // hour: 4, minutes: null }.
  return {
    tiles: [
      [
        tile(data, 'Avg Wait (min)', 'avgWaitMinutes › average', { tone: 'blue' }),
        tile(data, 'P90 (min)', 'p90', { tone: 'red', detail: 'Nine of ten waited less' }),
        tile(data, 'P50 (min)', 'p50 › median', { detail: 'Half waited less' }),
        tile(data, 'Total Patients', 'totalPatients › total'),
      ],
    ],
    cards: isByHour ? [] : [tableOr('Wait Time Distribution', hours, data)],
    waitsByHour: isByHour
      ? hours.map(row => ({ hour: Number(row.hour), minutes: minutesOf(row) ?? null }))
      : undefined,
  };
};

const intensiveOccupancy: Figures = data => {
  const { beds, board } = inside(data);
  const rows = anyListAt(board, ' › patients › board › items');
  // The tiles depend on beds alone and are marked as whole-hospital figures, since they do not
  // describe the unit on the board. The card falls back in steps: the board's rows, then a summary
  // of the beds, then no card.
  return {
    tiles: beds
      ? [
          [
            tile(data, 'Occupancy %', 'beds.occupancyRate', {
              as: 'percent',
              tone: 'blue',
              detail: 'Whole hospital',
              time: 'now',
            }),
            tile(data, 'Total Beds', 'beds.totalBeds › beds.total', {
              detail: 'Whole hospital',
              time: 'now',
            }),
            tile(data, 'Occupied', 'beds.occupiedBeds › beds.occupied', {
              detail: 'Whole hospital',
              time: 'now',
            }),
            tile(data, 'Available', 'beds.availableBeds › beds.available', {
              tone: 'green',
              detail: 'Whole hospital',
              time: 'now',
            }),
          ],
        ]
      : [],
    cards:
      rows.length > 0
        ? [{ title: 'ICU Board', rows: plainRows(rows), of: 'board' }]
        : beds
          ? [{ title: 'Bed Occupancy Trend', summary: beds, of: 'beds' }]
          : [],
  };
};

/**
 * The last place in the list of alternatives is empty, and the whole answer goes along as the
 * third argument of tableOr, beside the rows found.
 */
const laboratoryTimes: Figures = data =>
  set(
    [
      tile(data, 'P50 TAT (min)', 'p50 › median', { tone: 'blue' }),
      tile(data, 'P90 TAT (min)', 'p90', { tone: 'red' }),
      tile(data, 'Pending', 'pending'),
      tile(data, 'Rejection Rate', 'rejectionRate', { as: 'shareDecimal' }),
    ],
    tableOr('Turnaround by Test Type', listAt(data, 'byTestType › breakdown › '), data),
  );

const laboratoryVolume: Figures = data => ({
  tiles: [],
  cards: [{ title: 'Laboratory Activity Summary', summary: data }],
});

/**
 * Safety, issues and interventions are separate parts of the answer, and each tile names its
 * places with the part in front. The interventions are cut to the first 20 in the order they came;
 * nothing sorts them here.
 */
const medicineSafety: Figures = data =>
  set(
    [
      tile(data, 'Incidents', 'safety.incidents › safety.incidents.total › issues.total', { tone: 'red' }),
      tile(data, 'Near Misses', 'safety.nearMisses › safety.incidents.nearMiss'),
      tile(data, 'Interventions', 'interventions.total › interventions.count', { tone: 'blue' }),
      tile(
        data,
        'CD Discrepancies',
        'safety.controlledDrugDiscrepancies › safety.cdDiscrepancies › safety.controlledDrugs.discrepancies',
      ),
    ],
    ...tableIfAny(
      'Incidents by Category',
      listAt(data, 'safety.byCategory › safety.breakdown › issues.byType'),
      'safety',
    ),
    ...tableIfAny(
      'Recent Interventions',
      listAt(data, 'interventions.recent › interventions.items').slice(0, 20),
      'interventions',
    ),
  );

/**
 * The metrics card is there in every case, with an empty record when the service part is null or
 * undefined. The pipeline card depends on dispense.stages and is added after it.
 */
const pharmacyService: Figures = data =>
  set(
    [
      tile(
        data,
        'Dispense TAT P50',
        'service.dispenseTatP50 › dispense.medianTat › dispense.medianWaitMinutes',
        {
          tone: 'blue',
        },
      ),
      tile(data, 'Dispense TAT P90', 'service.dispenseTatP90 › dispense.p90Tat'),
      tile(data, 'Counselling Rate', 'service.counsellingRate', { as: 'share', tone: 'green' }),
      tile(data, 'Pending Orders', 'dispense.pending › dispense.pendingCount'),
    ],
    { title: 'Service Metrics', summary: inside(data).service ?? {}, of: 'service' },
    ...(firstAt(data, 'dispense.stages')
      ? [{ title: 'Dispense Pipeline', rows: listAt(data, 'dispense.stages'), of: 'dispense' }]
      : []),
  );

/**
 * The same three breakdown places are read for the test and for the table, so they must be changed
 * together. With rows, the first 30 are shown; without, the inventory part is summed up instead.
 */
const pharmacyStock: Figures = data =>
  set(
    [
      tile(data, 'Items in Stock', 'inventory.itemsInStock › inventory.totalItems › inventory.totalStock', {
        tone: 'green',
      }),
      tile(data, 'Low / Out', 'inventory.lowOrOutOfStock', { tone: 'red', or: lowOrOut(data) }),
      tile(data, 'Expiring Soon', 'inventory.expiring › inventory.expiringSoon › inventory.expiringBatches'),
      tile(data, 'Stock Value', 'inventory.stockValue', { as: 'money', tone: 'blue' }),
    ],
    ...(listAt(data, 'breakdown.byCategory › breakdown.items › breakdown.categories').length > 0
      ? tableIfAny(
          'Stock Breakdown',
          listAt(data, 'breakdown.byCategory › breakdown.items › breakdown.categories').slice(0, 30),
          'breakdown',
        )
      : [{ title: 'Inventory Summary', summary: inside(data).inventory ?? {}, of: 'inventory' }]),
  );

function lowOrOut(data: unknown): number | undefined {
  // Adds the two counts when the answer has no joint figure: 4 low and 3 out give 7. A missing or
  // unreadable outOfStock counts as 0, but without a numeric lowStock the result is undefined, so
  // that no total is made up from half of it.
  const { lowStock, outOfStock } = inside(inside(data).inventory);
  return typeof lowStock === 'number' ? lowStock + (Number(outOfStock) || 0) : undefined;
}

/**
 * A missing status becomes empty text and letter case is levelled, so "Completed" and "COMPLETED"
 * are the same state.
 */
const stateOf = ({ status }: Fields) => String(status ?? '').toLowerCase();
/**
 * The states must be given in lower case, because they are compared with the lowered status. A row
 * counts once, however many states are named.
 */
const having = (rows: readonly Fields[], ...states: string[]) =>
  rows.filter(row => states.includes(stateOf(row))).length;

/** How often each value stands in a list, the most frequent first; equal ones keep their order. */
function counted(rows: readonly Fields[], nameOf: (row: Fields) => string): [string, number][] {
  // The map keeps the values in the order they first appear, and the stable sort leaves ties that
  // way: CT, MRI, XR, MRI gives MRI 2, CT 1, XR 1. nameOf runs twice for a row, so it must give
  // the same name both times.
  const counts = new Map<string, number>();
  for (const row of rows) counts.set(nameOf(row), (counts.get(nameOf(row)) ?? 0) + 1);
  return [...counts].sort((a, b) => b[1] - a[1]);
}

const imagingVolume: Figures = data => {
  const studies = listAt(data, 'requests › items › ');
  // Here || is used and not ??, so an empty modality also passes on to the type and then to
  // "Other". The number of different names serves as the Modalities tile, and the pairs become the
  // table.
  const kinds = counted(studies, ({ modality, type }) => String(modality || type || 'Other'));
  // The place 'none' stands where a figure is counted here and handed over in `or`. When studies
  // came, their number takes the place of the answer's total; when none came, `or` is undefined
  // and the total is read. The states counted as pending or completed do not cover every status,
  // so the two need not add up to the total.
  return set(
    [
      tile(data, 'Total Studies', studies.length > 0 ? 'none' : 'total', {
        or: studies.length || undefined,
        tone: 'blue',
      }),
      tile(data, 'Modalities', 'none', { or: kinds.length }),
      tile(data, 'Pending', 'none', { or: having(studies, 'pending', 'requested') }),
      tile(data, 'Completed', 'none', {
        or: having(studies, 'completed', 'reported', 'dispatched'),
        tone: 'green',
      }),
    ],
    ...tableIfAny(
      'Studies by Modality',
      kinds.map(([modality, count]) => ({ modality, count })),
    ),
  );
};

/**
 * The creation date is the last resort, for a record that carries no donation date. Both the
 * period counts and the table use this, so they agree on the day of a donor.
 */
const givenOn = ({ donationDate, lastDonationDate, createdAt }: Fields) =>
  donationDate ?? lastDonationDate ?? createdAt;

/**
 * Serves donors and transfusion requests alike, which is why the required group is among the
 * names. The || turns an empty translation into "N/A" as well.
 */
const group = ({ bloodGroup, bloodType, bloodGroupRequired }: Fields): string =>
  fromBloodGroupCode(asText(bloodGroup ?? bloodType ?? bloodGroupRequired)) || 'N/A';

const bloodDonors: Figures = data => {
  const donors = listAt(data, 'donors › items › ');
  // Tells whether the list is complete. A total of 50 with 20 donors in hand gives false, and the
  // period tiles get a dash rather than a count that is too low; without a total the list is taken
  // as whole, since its own length is compared with itself.
  const isWhole = Number(firstAt(data, 'total') ?? donors.length) <= donors.length;
  /** Counted here only where every donor came. */
  const since = (day: string) =>
    isWhole ? donors.filter(donor => dateOnly(givenOn(donor) as string) >= day).length : '—';
  // The month, the week and today share one count that differs in its first day. It has no upper
  // bound, so a donor dated later than today is counted too. The table shows the first 20 donors
  // as they came.
  return set(
    [
      tile(data, 'Total Donors', 'total', { or: donors.length, tone: 'blue' }),
      tile(data, 'This Month', 'thisMonth', { or: since(monthOf(today()).start), tone: 'green' }),
      tile(data, 'This Week', 'thisWeek', { or: since(weekOf(today()).start) }),
      tile(data, 'Today', 'today', { or: since(today()) }),
    ],
    ...(donors.length > 0
      ? [
          {
            title: 'Recent Donors',
            rows: donors.slice(0, 20).map(donor => ({
              name: nameIn(donor),
              bloodGroup: group(donor),
              date: dayOr(givenOn(donor)),
              status: inPlainWords(donor.status) ?? 'N/A',
            })),
          },
        ]
      : []),
  );
};

/** "{ O_POS: 12 }" as rows, as some servers send their groups. */
const groupRows = (value: unknown): Fields[] =>
  Object.entries(inside(value)).flatMap(([bloodGroup, units]) => [
    {
      bloodGroup: fromBloodGroupCode(bloodGroup),
      ...(typeof units === 'number' ? { units } : inside(units)),
    },
  ]);

const bloodInventory: Figures = data => {
  // These places are read twice, first as a list and then as a record keyed by blood group, so
  // both readings must use the same text.
  const places = 'byBloodGroup › groups › inventory';
  const listed = listAt(data, places);
  // A record is turned into rows when no list is found. { O_POS: 12 } gives one row with 12 units;
  // { O_POS: { units: 12, expiring: 2 } } gives one row with both fields, and a bloodGroup inside
  // that inner record would replace the one taken from the key.
  const rows = listed.length > 0 ? listed : groupRows(firstAt(data, places));
  return set(
    [
      tile(data, 'Total Units', 'totalUnits › total', { tone: 'blue' }),
      tile(data, 'Available', 'available', { tone: 'green' }),
      tile(data, 'Expiring', 'expiring › expiringSoon', { tone: 'red' }),
      tile(data, 'Reserved', 'reserved › crossmatched'),
    ],
    rows.length > 0 ? { title: 'Units by Blood Group', rows } : { title: 'Inventory Summary', summary: data },
  );
};

/**
 * Also called by bloodUse with just the requests part, so the places here start at that part and
 * must not carry its name in front.
 */
const transfusions: Figures = data => {
  const requests = listAt(data, 'requests › items › ');
  // The total, completed and pending figures can be counted from the requests, over the whole list
  // and not just the 20 rows shown. Adverse reactions are not counted from them, so a dash is
  // handed over instead of a 0 that would read as a finding.
  return set(
    [
      tile(data, 'Total Requests', 'total', { or: requests.length, tone: 'blue' }),
      tile(data, 'Completed', 'completed', { or: having(requests, 'completed', 'issued'), tone: 'green' }),
      tile(data, 'Pending', 'pending', { or: having(requests, 'pending', 'requested') }),
      tile(data, 'Adverse Reactions', 'adverseReactions', { or: '—' }),
    ],
    ...(requests.length > 0
      ? [
          {
            title: 'Recent Transfusion Requests',
            rows: requests.slice(0, 20).map(each => ({
              patient:
                each.patientName ?? nameIn(inside(each.patient), String(each.patientNameSnapshot ?? 'N/A')),
              bloodGroup: group(each),
              component:
                fromBloodComponentCode(
                  asText(each.component ?? each.productType ?? each.componentRequired),
                ) || 'N/A',
              status: inPlainWords(each.status) ?? 'N/A',
              date: dayOr(each.requestDate ?? each.requestedAt ?? each.createdAt),
            })),
          },
        ]
      : []),
  );
};

/**
 * A utilisationRate is formatted as a percentage. When it is undefined, the plain utilisation is
 * handed over and formatted as a count, so the format and the value have to be chosen by the same
 * field.
 */
const theatreUse: Figures = data =>
  set(
    [
      tile(data, 'Utilisation %', 'utilisationRate', {
        as: inside(data).utilisationRate === undefined ? 'count' : 'percent',
        or: inside(data).utilisation,
        tone: 'blue',
      }),
      tile(data, 'Total Cases', 'totalCases › cases'),
      tile(data, 'Cancellations', 'cancellations', { tone: 'red' }),
      tile(data, 'Idle Hours', 'idleHours'),
    ],
    listAt(data, 'slots › theatres › breakdown').length > 0
      ? { title: 'Theatre Breakdown', rows: plainRows(listAt(data, 'slots › theatres › breakdown')) }
      : { title: 'Theatre Utilisation', summary: data },
  );

const deliveries: Figures = data => {
  // Keeps the women who are in labour or have a delivery on record; the other pregnancies belong
  // to the antenatal view, which reads the same list unfiltered.
  const mothers = listAt(data, 'pregnancies').filter(({ inLabour, delivery }) => inLabour || delivery);
  const postnatal = listAt(data, 'postnatal');
  // The summary of the counts stands in when neither table has rows, so the report still has a
  // card.
  const isEmpty = mothers.length === 0 && postnatal.length === 0;
  // The tiles come from the counts of the answer and are not recounted from the lists. In the
  // table inLabour wins over a recorded delivery: a row with both reads "In Labour". Each table
  // shows its first 30 rows.
  return set(
    [
      tile(data, 'In Labour', 'counts.inLabour', { tone: 'red' }),
      tile(data, 'Postnatal', 'counts.postnatal', { tone: 'blue' }),
      tile(data, 'PPH Cases', 'counts.pph', { tone: 'red' }),
      tile(data, 'Stillbirths (12m)', 'counts.stillbirths12m'),
    ],
    ...(mothers.length > 0
      ? [
          {
            title: 'Active Labour & Recent Deliveries',
            rows: mothers.slice(0, 30).map(each => {
              // A woman in labour may have no delivery yet, so it is read through inside before
              // its fields are taken, and the missing ones show a dash.
              const delivery = inside(each.delivery);
              return {
                name: nameIn(each),
                mrn: each.mrn ?? 'N/A',
                status: each.inLabour ? 'In Labour' : 'Delivered',
                deliveryType: delivery.mode ?? delivery.type ?? '—',
                pph: delivery.pph ?? '—',
                babies: each.babies ?? 0,
              };
            }),
          },
        ]
      : []),
    ...(postnatal.length > 0
      ? [
          {
            title: 'Postnatal Follow-up',
            rows: postnatal.slice(0, 30).map(each => ({
              name: nameIn(each),
              mrn: each.mrn ?? 'N/A',
              observations: inside(each.postnatal).observations ?? 0,
              lastObserved: dayOr(inside(each.postnatal).lastObservedAt, '—'),
            })),
          },
        ]
      : []),
    ...(isEmpty ? [{ title: 'Delivery Summary', summary: inside(data).counts ?? {} }] : []),
  );
};

const gestation = (value: unknown): string => {
  // { weeks: 28, days: 3 } gives "28w 3d" and { weeks: 28 } gives "28w 0d". Without a numeric
  // weeks the answer is a dash, whatever the days say.
  const { weeks, days = 0 } = inside(value);
  return typeof weeks === 'number' ? `${weeks}w ${String(days)}d` : '—';
};

const antenatal: Figures = data => {
  const [bands, mothers] = [listAt(data, 'bands'), listAt(data, 'pregnancies')];
  // Goes by truth, so a field that was not sent reads "No" just like false.
  const yes = (value: unknown) => (value ? 'Yes' : 'No');
  // A band is shown with spaces for its underscores and takes total before count. For the risk, an
  // explicit highRisk decides, even when it is false; the risk flags are looked at when it is null
  // or undefined.
  return set(
    [
      tile(data, 'Active Pregnancies', 'counts.activePregnancies', { tone: 'blue' }),
      tile(data, 'High Risk', 'counts.highRisk', { tone: 'red' }),
      tile(data, 'ANC Overdue', 'counts.ancOverdue', { tone: 'red' }),
      tile(data, 'Due in 2 Weeks', 'counts.dueInTwoWeeks', { tone: 'green' }),
    ],
    ...(bands.length > 0
      ? [
          {
            title: 'Pregnancies by Trimester',
            rows: bands.map(({ band, total, count }) => ({
              trimester: String(band ?? '').replaceAll('_', ' '),
              count: total ?? count ?? 0,
            })),
          },
        ]
      : []),
    ...(mothers.length > 0
      ? [
          {
            title: 'ANC Patients',
            rows: mothers.slice(0, 30).map(each => ({
              name: nameIn(each),
              mrn: each.mrn ?? 'N/A',
              gestation: gestation(each.gestation),
              edd: dayOr(each.edd, '—'),
              ancVisits: each.ancContacts ?? 0,
              highRisk: yes(each.highRisk ?? hasFields(each.riskFlags)),
              overdue: yes(each.ancOverdue),
            })),
          },
        ]
      : []),
  );
};

const controlledDrugs: Figures = data => {
  // The entries may come bare or wrapped in a page under one of several names; the wrapped forms
  // are named first.
  const logs = anyListAt(data, 'logs.items › logs.data › logs.logs › logs');
  /** Counted here among the entries that came, where the register has not counted them all. */
  const among = (field: string) =>
    firstAt(data, `dashboard.${field}`) === undefined ? `latest ${logs.length}` : undefined;
  // The total comes from the dashboard, else from the total of the log's page, else from the
  // number of entries in hand, and is a dash when no logs part came. Receipts and dispensed counts
  // made from the entries carry "latest 12" or the like as their time, so they are not taken for
  // counts of the whole register.
  return set(
    [
      tile(data, 'Total Entries', 'dashboard.totalEntries › dashboard.total', {
        or: firstAt(data, 'logs.total') ?? (inside(data).logs ? logs.length : '—'),
        tone: 'blue',
      }),
      tile(data, 'Receipts', 'dashboard.receipts', {
        or: moves(logs, 'receipt'),
        tone: 'green',
        time: among('receipts'),
      }),
      tile(data, 'Dispensed', 'dashboard.dispensed', {
        or: moves(logs, 'supply', 'dispense'),
        time: among('dispensed'),
      }),
      tile(data, 'Discrepancies', 'dashboard.discrepancies › dashboard.balanceDiscrepancies', {
        tone: 'red',
      }),
    ],
    ...(logs.length > 0
      ? [
          {
            title: 'Recent Controlled Drug Entries',
            of: 'logs',
            rows: logs.slice(0, 50).map(each => ({
              date: dayOr(each.createdAt ?? each.date),
              drugName: each.drugName ?? each.medicationName ?? each.medicineName ?? each.name ?? 'N/A',
              type: inPlainWords(each.type ?? each.entryType ?? each.movementType) ?? 'N/A',
              quantity: each.quantity ?? each.quantityDispensed ?? 'N/A',
              balance: each.balance ?? each.runningBalance ?? 'N/A',
              witness: each.witnessName ?? each.witness ?? '—',
            })),
          },
        ]
      : [{ title: 'Controlled Drug Summary', summary: inside(data).dashboard ?? {}, of: 'dashboard' }]),
  );
};

/**
 * Counts the entries whose movementType is one of the kinds, spelled exactly so: receipt, supply,
 * dispense gives 2 for supply and dispense together. If no entry has a movementType the result is
 * undefined and not 0, because nothing could be counted.
 */
const moves = (logs: readonly Fields[], ...kinds: string[]) =>
  logs.some(({ movementType }) => movementType)
    ? logs.filter(({ movementType }) => kinds.includes(String(movementType))).length
    : undefined;

/** What was asked of the blood bank, and what it has. */
const bloodUse: Figures = data => {
  const { requests, inventory } = inside(data);
  // Both parts are worked out before the filter runs, hence the empty records for one that did not
  // come. The filter then drops it, so its tiles of zeros and dashes never appear. `of` must equal
  // the key in the data, as it is used to look the part up.
  const parts = [
    { of: 'requests', figures: transfusions(requests ?? {}) },
    { of: 'inventory', figures: bloodInventory(inventory ?? {}) },
  ].filter(({ of }) => inside(data)[of]);
  // Marks each tile and card with the part it came from. `of` stands after the spread so that it
  // replaces any value the inner view has set. The rows of tiles stay separate, requests before
  // inventory.
  return {
    tiles: parts.flatMap(({ of, figures }) => figures.tiles.map(row => row.map(each => ({ ...each, of })))),
    cards: parts.flatMap(({ of, figures }) => figures.cards.map(card => ({ ...card, of }))),
  };
};

/**
 * The keys are the report ids. The table reads the view constants while the module loads, so it
 * has to stand below them; helpers such as moves may stand lower than their callers, because they
 * are read when a view runs. The wrapped entries are those that pass options or a title besides
 * the data.
 */
const VIEWS: Readonly<Record<string, Figures>> = {
  'ed-stats': emergencyStatistics,
  'ed-wait-analysis': emergencyWaits,
  'icu-occupancy': intensiveOccupancy,
  'icu-outcomes': data => boardFigures(data, 'ICU Outcomes'),
  'lab-tat': laboratoryTimes,
  'lab-volume': laboratoryVolume,
  'pharmacy-safety': medicineSafety,
  'pharmacy-service': pharmacyService,
  'pharmacy-stock': pharmacyStock,
  'pharmacy-cd-register': controlledDrugs,
  'radiology-volume': imagingVolume,
  'blood-donors': bloodDonors,
  'blood-inventory': bloodInventory,
  'blood-transfusions': transfusions,
  'blood-usage-register': bloodUse,
  'surgery-utilisation': theatreUse,
  'surgery-outcomes': data => boardFigures(data, 'Surgical Outcomes'),
  'maternity-delivery': deliveries,
  'maternity-antenatal': antenatal,
  'social-work-monthly': data => clinicVisits(data),
  'physio-monthly-stats': data => clinicVisits(data),
  'nops-monthly': data => clinicVisits(data, { procedures: true }),
  'dental-monthly-stats': data => clinicVisits(data, { diagnoses: true }),
  'eye-activity-summary': data => clinicVisits(data, { diagnoses: true, procedures: true }),
  'tb-leprosy-register': tuberculosisRegister,
  'surgery-audit-stats': theatreBookings,
  'histopathology-stats': specimens,
};

/**
 * These are kept out of VIEWS because clinicMonth also needs the department, which a view does not
 * receive.
 */
const CLINIC_MONTHS = ['sti-monthly', 'hiv-monthly', 'oncology-monthly'];

/** The figures of a department's report; one without a view of its own shows its patients, or what was counted. */
export function departmentFigures(id: string, data: unknown, department: string): FigureSet {
  if (CLINIC_MONTHS.includes(id)) return clinicMonth(data, department);
  // Object.hasOwn looks at the table's own keys, so an id such as "constructor" does not pick up
  // an inherited member and goes to boardFigures like any unknown id.
  return Object.hasOwn(VIEWS, id) ? VIEWS[id]!(data) : boardFigures(data, department);
}
