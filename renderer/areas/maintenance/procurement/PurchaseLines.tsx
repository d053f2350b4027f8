/*
 * Draws the table of a purchase's lines with what was ordered, received and paid for each, and a
 * footer that sets the total against the supervisor's limit. Everything comes from the purchase
 * passed in and the workshop's settings; nothing is loaded or changed here.
 */
import { counted } from '#core/display/counts';
import type { ProcurementRequest } from '../services/maintenanceRecords';
import { byWhom } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import '../maintenance.css';

/** What is bought and what of it has come, with who agreed to it. */
export function PurchaseLines({ purchase }: { purchase: ProcurementRequest }) {
  const { money, tz, settings } = useWorkshop();
  const { lines, total, decidedAt, decidedByName, decisionNote, status, quotes } = purchase;
  // Only in these two states is a short delivery marked as late; before ordering, nothing received
  // is normal.
  const isAwaited = status === 'ordered' || status === 'part_received';
  // A total equal to the limit is within it: with a limit of 500, 500 reads "Within" and 501
  // "Over". Without a limit, 0 is used, so any positive total is over.
  const isOver = total > (settings.approvalLimit ?? 0);
  // `decidedAt` alone is not enough, as a purchase that was sent back has been decided too.
  const isAgreed = decidedAt && ['approved', 'ordered', 'part_received', 'received'].includes(status);
  const agreed = isAgreed ? `approved by ${byWhom(decidedByName, decidedAt, tz)}` : '';
  const limit = `${isOver ? 'Over' : 'Within'} the limit of ${money(settings.approvalLimit ?? 0)}`;
  // A line without a price gets no line total, since multiplying by undefined would give NaN.
  return (
    <div className="mt-box">
      <table className="mt-lines">
        <thead>
          <tr>
            <th>Item</th>
            <th>Ordered</th>
            <th>Received</th>
            <th>Price</th>
            <th>Total</th>
          </tr>
        </thead>
        <tbody>
          {lines.map(({ id, name, qty, unit, received, unitPrice }) => (
            <tr key={id || name}>
              <td>{name}</td>
              <td>
                {qty} {unit !== 'each' && unit}
              </td>
              <td>{isAwaited && received < qty ? <span className="mt-late">{received}</span> : received}</td>
              <td>{money(unitPrice) || 'No price'}</td>
              <td>{money(unitPrice === undefined ? undefined : qty * unitPrice)}</td>
            </tr>
          ))}
          {lines.length === 0 && (
            <tr>
              <td colSpan={5}>Nothing is listed yet.</td>
            </tr>
          )}
        </tbody>
        <tfoot>
          <tr>
            <td colSpan={4}>
              {[
                agreed ? `${limit}: ${agreed}` : limit,
                counted(quotes.length, 'quote'),
                decisionNote && `“${decisionNote}”`,
              ]
                .filter(Boolean)
                .join(' · ')}
            </td>
            <td>{money(total)}</td>
          </tr>
        </tfoot>
      </table>
    </div>
  );
}
