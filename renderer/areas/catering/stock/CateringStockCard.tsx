/*
 * Shows the stock card of one item: its latest recorded movements, followed by those still waiting
 * on this computer to be sent. The recorded ones are loaded by item, the waiting ones come from
 * the local queue, and both are brought to one shape so that a single table can draw them.
 * Receiving, issuing, adjusting and printing are passed back to the caller.
 */
import { Button } from '@mantine/core';
import { formatOpsDateShort } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useWaitingWrites } from '#ui/data/useWaitingWrites';
import { SidePanel } from '#ui/page/SidePanel';
import { type CateringStockItem, stockMovement } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { cardAmounts, cardReference } from './stockRules';

interface CateringStockCardProps {
  item: CateringStockItem;
  /**
   * The card records nothing itself; it only tells the caller which type of movement was asked
   * for.
   */
  onAction: (type: 'received' | 'issued' | 'adjusted') => void;
  onPrint: () => void;
  onClose: () => void;
}

/**
 * Limits the recorded movements only. With 14 recorded and 2 waiting, the card has 12 lines.
 */
const SHOWN = 10;

/** What came in and went out of one item, with what waits on this computer. */
export function CateringStockCard({ item, onAction, onPrint, onClose }: CateringStockCardProps) {
  // The load reads the item's id, so the id is part of the choice and another item gets its own
  // movements.
  const card = useLoaded({
    choice: [item._id],
    view: [item.balance],
    load: signal => cateringService.movements(item._id, signal),
    changes: ['catering', 'catering-stock'],
  });
  // The queue holds movements of other items too, so it is narrowed to this one. The queue key is
  // set after the spread and so serves as the line's id, which the table needs as its row key.
  const waiting = useWaitingWrites(['catering-stock'])
    .filter(({ fields }) => fields.itemId === item._id)
    .map(({ key, fields }) => ({ ...stockMovement(fields), _id: key, isWaiting: true }));
  return (
    <SidePanel
      title={`Stock card: ${item.name}, ${item.unit}`}
      sub={
        <>
          {item.low && <Tag color="warning">Low</Tag>} {item.supplier && `Usually from ${item.supplier}`}
        </>
      }
      onClose={onClose}
      foot={
        <>
          <Button variant="default" size="xs" onClick={() => onAction('received')}>
            Receive
          </Button>
          <Button variant="default" size="xs" onClick={() => onAction('issued')}>
            Issue to kitchen
          </Button>
          <Button variant="default" size="xs" onClick={() => onAction('adjusted')}>
            Adjust
          </Button>
          <Button variant="default" size="xs" onClick={onPrint}>
            Print stock card
          </Button>
        </>
      }
    >
      <Loaded from={card} failed="The stock card could not be loaded.">
        {movements => {
          // Takes the end of the list, which is the newest part as long as movements arrive oldest
          // first. Waiting lines go below them and are never cut off. The flag is set on both
          // kinds because the reference column chooses its text by it.
          const lines = [...movements.slice(-SHOWN).map(line => ({ ...line, isWaiting: false })), ...waiting];
          // Tested after joining, so an item whose only movement is still waiting gets a table and
          // not the empty message.
          return lines.length === 0 ? (
            <p className="ml-quiet">No movements yet.</p>
          ) : (
            <table className="ml-cycle ml-card">
              <thead>
                <tr>
                  {['Date', 'In', 'Out', 'Balance', 'Reference'].map(title => (
                    <th key={title} scope="col">
                      {title}
                    </th>
                  ))}
                </tr>
              </thead>
              <tbody>
                {lines.map(line => {
                  // Worked out once per line, since the In and Out columns both draw on it.
                  const amounts = cardAmounts(line);
                  return (
                    <tr key={line._id}>
                      <td>{formatOpsDateShort(line.date)}</td>
                      <td>{amounts.in}</td>
                      <td>{amounts.out}</td>
                      <td>
                        <b>{line.balanceAfter}</b>
                      </td>
                      <td>{line.isWaiting ? 'Waiting to send' : cardReference(line)}</td>
                    </tr>
                  );
                })}
              </tbody>
            </table>
          );
        }}
      </Loaded>
    </SidePanel>
  );
}
