/*
 * Shows one stock row in a side drawer. The facts come ready to read from the row that was passed
 * in, while its movements are asked from the server under the row's identifier. Each movement goes
 * through movementLine, which settles its wording, sign and balance, so the markup here only
 * places them.
 */
import { Button } from '@mantine/core';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { SideDrawer } from '#ui/dialogs/SideDrawer';
import { CutText } from '#ui/page/CutText';
import { FactList } from '#ui/page/FactList';
import { Row, Rows } from '#ui/page/Rows';
import { labInventoryService } from '../services/labInventoryService';
import { type LabInventoryRow, movementLine } from './inventoryRules';
import './inventory.css';

interface StockItemDrawerProps {
  row: LabInventoryRow;
  department: string;
  onEdit: () => void;
  onClose: () => void;
}

/** One item: what there is of it, and what came and went. */
export function StockItemDrawer({ row, department, onEdit, onClose }: StockItemDrawerProps) {
  // A row with an empty identifier has nothing to ask by, and one marked _isLocal is not on the
  // server yet, so neither leads to a request.
  const movements = useLoaded({
    choice: [row.id],
    when: row.id !== '' && !row._isLocal,
    load: signal => labInventoryService.getStockMovements(row.id, signal),
    changes: ['lab-inventory'],
  });
  // With an empty id the foot is that empty string and no edit button is drawn.
  return (
    <SideDrawer
      title={row.name}
      sub={`Batch ${row.batch}`}
      onClose={onClose}
      foot={row.id && <Button onClick={onEdit}>Edit item</Button>}
    >
      <FactList
        facts={[
          ['In stock', row.stock],
          ['Status', row.status],
          ['Expires on', row.expiryDate],
          ['Category', row.category],
          ['Department', department],
          ['Price for one', row.price],
        ]}
      />
      <h3 className="lin-title">Movements</h3>
      <Loaded
        from={movements}
        failed="The movements could not be loaded."
        empty="No movements yet"
        waiting={<p>This item is not on the laboratory's server yet.</p>}
      >
        {rows => (
          <Rows label="Movements" rows={rows} pageSize={12}>
            {movement => {
              // Where isLess is false the attribute must become undefined: React would write
              // data-less="false", which a bare [data-less] selector still matches.
              const line = movementLine(movement);
              return (
                <Row
                  key={`${movement.id} ${movement.createdAt}`}
                  title={line.kind}
                  detail={
                    <>
                      <CutText>{line.reason}</CutText>
                      {line.time}
                    </>
                  }
                >
                  <span className="lin-change" data-less={line.isLess || undefined}>
                    <b>{line.quantity}</b>
                    <small>{line.balance}</small>
                  </span>
                </Row>
              );
            }}
          </Rows>
        )}
      </Loaded>
    </SideDrawer>
  );
}
