/*
 * Loads a patient's timeline within one enrolment and shows it in pages of twelve rows, each with
 * its time, a shortened detail and a badge for its type. Choosing a type asks the service again
 * instead of filtering the loaded rows. What the caller puts below is held back by Below until the
 * history has settled, so that it doesn't jump.
 */
import { Select, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { asText, type Fields } from '#core/kit/answers';
import { type DateValue, formatDateTime } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Row, Rows } from '#ui/page/Rows';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { Part } from './Part';
import { DEPARTMENT_HISTORY_TYPES, historyText } from './recordWords';

/**
 * Department and enrolment together name the history; the patient's records in other departments
 * are not asked for.
 */
interface DepartmentPatientHistoryProps {
  departmentId: string;
  enrolmentId: string;
  /** What stands below it: it is seen once the history can't push it away any more. */
  children?: ReactNode;
}

/**
 * The empty value stands for no filter. It needs an option of its own because the select doesn't
 * allow deselecting.
 */
const EVERYTHING = { value: '', label: 'Everything' };
/**
 * The longest detail, in characters, that a row shows uncut.
 */
const SHOWN = 140;

/**
 * Joins the shortened detail and the status in lower case, leaving out whichever is empty. A
 * detail of 200 characters becomes its first 140 and an ellipsis, one of exactly 140 stays whole.
 * With neither part the result is an empty text, which the row tests before it adds a separator
 * after the time.
 */
function detailOf(item: Fields): string {
  const { detail } = historyText(item);
  const status = inWords(item.status).toLowerCase();
  return [detail.length > SHOWN ? `${detail.slice(0, SHOWN)}…` : detail, status].filter(Boolean).join(' · ');
}

/** Everything that happened to a patient in this department. */
export function DepartmentPatientHistory(props: DepartmentPatientHistoryProps) {
  const { departmentId, enrolmentId, children } = props;
  // Starts with everything; the select's null is turned back into the empty text, so this is
  // always a string.
  const [type, setType] = useState('');
  const history = useLoaded({
    choice: [departmentId, enrolmentId],
    view: [type],
    // The empty choice is sent as undefined, so that the service gets no type at all instead of an
    // empty one.
    load: signal => departmentWorkspaceService.timeline(departmentId, enrolmentId, type || undefined, signal),
    changes: ['enrolments'],
  });
  return (
    <>
      <Part
        title="History in this department"
        tools={
          <Select
            aria-label="History type"
            size="xs"
            w={160}
            data={[EVERYTHING, ...DEPARTMENT_HISTORY_TYPES.options]}
            value={type}
            onChange={chosen => setType(chosen ?? '')}
            allowDeselect={false}
          />
        }
      >
        <Loaded
          from={history}
          failed="Could not load this patient's history."
          empty={
            <Text size="sm" c="dimmed" px="md" py="sm">
              Nothing recorded in this department yet.
            </Text>
          }
        >
          {items => (
            <Rows label="History in this department" rows={items} pageSize={12}>
              {item => (
                <Row
                  key={`${asText(item.type)} ${asText(item.id)}`}
                  title={historyText(item).title}
                  detail={`${formatDateTime(item.at as DateValue)}${detailOf(item) && ` · ${detailOf(item)}`}`}
                >
                  <DEPARTMENT_HISTORY_TYPES.Badge of={item.type} />
                </Row>
              )}
            </Rows>
          )}
        </Loaded>
      </Part>
      {children && <Below of={[history]}>{children}</Below>}
    </>
  );
}
