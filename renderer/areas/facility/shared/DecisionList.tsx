/*
 * Lists requests and opens an approve or reject form for one of them at a time. A button in a row
 * sets which request and which decision are open; `RequestList` gets that id and draws the given
 * `Form` for it. The caller supplies the loading, the column for what is asked and the form
 * itself, so different kinds of request can share this list.
 */
import { Button } from '@mantine/core';
import { type ComponentType, useMemo, useState } from 'react';
import type { Banners } from '#ui/data/banners';
import { mayLeave } from '#ui/dialogs/unsaved';
import { twoLines } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { type Asked, RequestList, type RequestsProps, requestColumns } from './RequestList';

type Decision = 'approve' | 'reject';

interface AskedAboveLevel extends Asked {
  levelScheme: string;
  serviceLevel: string;
}

export interface DecisionProps<Row> extends Banners {
  request: Row;
  decision: Decision;
  onClose: () => void;
  onDone: () => void;
}

interface DecisionListProps<Row> extends RequestsProps {
  title: string;
  empty: string;
  /** What is asked for. Keep it outside the component. */
  wish: Column<Row>;
  load: (status: string) => Promise<Row[]>;
  Form: ComponentType<DecisionProps<Row>>;
}

/** Requests for something above a facility's level: each is approved or rejected from its row. */
export function DecisionList<Row extends AskedAboveLevel>(props: DecisionListProps<Row>) {
  const { wish, Form, setError, setNotice, ...list } = props;
  // Request and decision are held together, so opening another one replaces whatever was open.
  const [open, setOpen] = useState<{ id: string; decision: Decision }>();
  // Closes only if that request is still the open one: a late close for one row must not shut a
  // form opened since in another.
  const close = (id: string) => setOpen(now => (now?.id === id ? undefined : now));
  // Rebuilt only when `wish` changes. A `wish` created during rendering would be new each time and
  // defeat this.
  const columns = useMemo<Column<Row>[]>(
    () => [
      {
        id: 'facility',
        title: 'Facility',
        value: row => row.facilityName,
        cell: twoLines(
          ({ facilityName }) => <b>{facilityName}</b>,
          ({ levelScheme, serviceLevel }) => (levelScheme ? `${levelScheme} ${serviceLevel}` : 'no level'),
        ),
      },
      wish,
      ...requestColumns(id => {
        const decide = async (decision: Decision) => {
          // Asked before switching, because the form is keyed by id and decision: going from
          // Approve to Reject, even in the same row, starts a fresh form and drops the note.
          if (await mayLeave()) setOpen({ id, decision });
        };
        return (
          <span className="la-acts">
            <Button size="compact-sm" variant="light" onClick={() => void decide('approve')}>
              Approve…
            </Button>
            <Button size="compact-sm" variant="default" onClick={() => void decide('reject')}>
              Reject…
            </Button>
          </span>
        );
      }),
    ],
    [wish],
  );
  return (
    <RequestList
      {...list}
      columns={columns}
      setError={setError}
      openId={open?.id}
      onClose={close}
      form={(request, onDone) =>
        open && (
          <Form
            key={`${open.id} ${open.decision}`}
            decision={open.decision}
            onClose={() => close(request._id)}
            request={request}
            onDone={onDone}
            setError={setError}
            setNotice={setNotice}
          />
        )
      }
    />
  );
}
