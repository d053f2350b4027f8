/*
 * Lists a patient's requests for selection and, below them, a price field for each test of the
 * selected ones. It holds no state: the selected ids and the typed prices come from the parent,
 * and changes go back through onChoose and onPrice. The completed requests decide what the toggles
 * can reach, and the selected ones decide which price fields appear. Typed prices are filed under
 * LAB_INVOICE_PRICE_KEY, the key by which the sums and the outgoing invoice find them again.
 */
import { Button, Checkbox } from '@mantine/core';
import { asNumber } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { wordsOf } from './labInvoiceRules';
import { type BillableLabRequest, isCompleted, LAB_INVOICE_PRICE_KEY } from './newInvoiceRules';

interface RequestTableProps {
  requests: readonly BillableLabRequest[];
  chosen: readonly string[];
  /**
   * Gets the whole new selection, not just the id that changed.
   */
  onChoose: (ids: string[]) => void;
  prices: Readonly<Record<string, number | string>>;
  onPrice: (key: string, price: number | string) => void;
}

/**
 * A status without a usual colour is shown as one that still waits.
 */
const stateColor = ({ status }: BillableLabRequest) => usualColor(status) ?? 'warning';
/**
 * Without a number the first eight characters of the id have to tell requests apart.
 */
const shownNumber = ({ number, id }: BillableLabRequest) => number || `Request #${id.slice(0, 8)}…`;

/** A patient's requests, of which only finished ones can be billed; each test may get a price of its own. */
export function RequestTable({ requests, chosen, onChoose, prices, onPrice }: RequestTableProps) {
  const completed = requests.filter(isCompleted).map(({ id }) => id);
  // `every` is true for an empty list, so the length is checked first; otherwise the box would be
  // ticked with nothing to select.
  const hasAll = completed.length > 0 && completed.every(id => chosen.includes(id));
  // With two of three completed requests selected this selects all three; once all are selected it
  // empties the selection.
  const toggleAll = () => onChoose(hasAll ? [] : completed);
  // Builds a new array and leaves `chosen` as it is, since it belongs to the parent. A newly
  // selected id goes to the end.
  const toggle = ({ id }: BillableLabRequest) =>
    onChoose(chosen.includes(id) ? chosen.filter(each => each !== id) : [...chosen, id]);
  // Taken from `requests` and not from `chosen`, so the price fields follow the order of the table
  // and not the order of clicking.
  const priced = requests.filter(({ id }) => chosen.includes(id));
  // The same test of two requests has two prices.
  const names = priced.flatMap(({ tests }) => tests.map(({ name }) => name));
  // The plural ending: 0 and 2 take the "s", 1 doesn't.
  const s = completed.length === 1 ? '' : 's';
  return (
    <section aria-label="Lab requests">
      <div className="lbl-banner">
        <span>
          Only <b>Completed</b> requests can be invoiced. {completed.length} completed request{s} available.
        </span>
        {completed.length > 0 && (
          <Button variant="subtle" size="compact-sm" onClick={toggleAll}>
            {hasAll ? 'Clear Selection' : 'Select All Completed'}
          </Button>
        )}
      </div>
      <div className="lbl-requests">
        <table>
          <thead>
            <tr>
              <th>
                <Checkbox
                  aria-label="All completed requests"
                  disabled={completed.length === 0}
                  checked={hasAll}
                  indeterminate={!hasAll && chosen.length > 0}
                  onChange={toggleAll}
                />
              </th>
              <th>Test(s)</th>
              <th>Status</th>
              <th>Priority</th>
              <th>Date</th>
            </tr>
          </thead>
          <tbody>
            {requests.map(request => {
              const { id, tests, priority, date, status } = request;
              // Guards the checkbox and the click on the cell separately, because a disabled
              // checkbox doesn't stop clicks on the cell beside it.
              const isOpen = isCompleted(request);
              const isChosen = chosen.includes(id);
              // When no test has a name the request's number becomes the title, so the row and the
              // label of its box are never blank.
              const title = tests.map(({ name }) => name).join(', ') || shownNumber(request);
              return (
                <tr key={id} data-closed={!isOpen || undefined}>
                  <td>
                    <Checkbox
                      aria-label={`${title}, ${shownNumber(request)}`}
                      disabled={!isOpen}
                      checked={isChosen}
                      onChange={() => toggle(request)}
                    />
                  </td>
                  {/* biome-ignore lint/a11y/useKeyWithClickEvents: the box before it does the same by keyboard */}
                  <td onClick={() => isOpen && toggle(request)}>
                    {title}
                    <small>
                      {shownNumber(request)}
                      {tests.length > 1 && ` · ${tests.length} tests`}
                    </small>
                  </td>
                  <td>
                    <Tag color={stateColor(request)}>{wordsOf(status)}</Tag>
                  </td>
                  <td>{priority || '—'}</td>
                  <td>{formatDay(date)}</td>
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
      <p className="lbl-count" role="status">
        {chosen.length} of {completed.length} completed request{s} selected
      </p>
      {chosen.length > 0 && (
        <div className="lbl-prices">
          {priced.flatMap(request =>
            request.tests.map(({ code, name, price }) => {
              // Request and test code together make the key, so the same test in two requests can
              // have two prices. A test without a code has its field disabled, because an own
              // price is sent to the server by its code.
              const key = LAB_INVOICE_PRICE_KEY(request.id, code);
              // The first and last position differ when a name occurs more than once. For Glucose,
              // Potassium, Glucose the positions of Glucose are 0 and 2, so both its fields also
              // show their request, while Potassium at 1 and 1 keeps its plain name.
              const isTwice = names.indexOf(name) !== names.lastIndexOf(name);
              return (
                <MoneyInput
                  key={key}
                  label={isTwice ? `${name} · ${shownNumber(request)}` : name}
                  size="xs"
                  disabled={!code}
                  placeholder={price === undefined ? 'Usual price' : price.toFixed(2)}
                  value={asNumber(prices[key]) ?? ''}
                  onChange={typed => onPrice(key, typed)}
                />
              );
            }),
          )}
        </div>
      )}
    </section>
  );
}
