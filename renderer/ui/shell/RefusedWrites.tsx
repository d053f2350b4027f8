import { Button, Stack, Text, UnstyledButton } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState, useSyncExternalStore } from 'react';
import { asText, isRecord } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import {
  dismissRefusedWrites,
  getRefusedWrites,
  isOwnRefusal,
  type RefusedWrite,
  watchRefusedWrites,
} from '#core/offline/refusedWrites';
import { SideDrawer } from '../dialogs/SideDrawer';
import { type Fact, FactList } from '../page/FactList';

/** "chiefComplaint" and "chief_complaint" read "Chief complaint". */
function inWords(name: string): string {
  const words = name.replace(/([a-z])([A-Z])/g, '$1 $2').replace(/[-_]+/g, ' ');
  return words.charAt(0).toUpperCase() + words.slice(1).toLowerCase();
}

const DONE = { create: 'New entry', update: 'Change', delete: 'Removal' };

/** What was typed, as far as it reads as text; identifiers say nothing to people. */
function entered(write: RefusedWrite): Fact[] {
  const fields = isRecord(write.data) ? Object.entries(write.data) : [];
  return fields.flatMap(([name, value]): Fact[] => {
    const text = Array.isArray(value) ? value.map(asText).filter(Boolean).join(', ') : asText(value);
    return text && !/(^_|id$|key$)/i.test(name) ? [[inWords(name), text]] : [];
  });
}

function Refusal({ write }: { write: RefusedWrite }) {
  const what = DONE[write.operation as keyof typeof DONE] ?? 'Change';
  return (
    <article className="sh-refusal">
      <strong>
        {what}: {inWords(write.collection)}
      </strong>
      <small>Entered {formatDateTime(write.queuedAt, 'short')}</small>
      <Text size="sm" c="red.8">
        {write.message || 'The server refused it.'}
      </Text>
      <FactList facts={entered(write)} />
      <Button variant="default" size="xs" onClick={() => dismissRefusedWrites([write.id])}>
        Done with this one
      </Button>
    </article>
  );
}

/** Entries made offline that the server refused later: shown until their author has dealt with each. */
export function RefusedWrites() {
  const writes = useSyncExternalStore(watchRefusedWrites, getRefusedWrites).filter(isOwnRefusal);
  const [open, setOpen] = useState(false);
  if (writes.length === 0) return null;
  return (
    <>
      <UnstyledButton className="sh-pill" data-state="offline" onClick={() => setOpen(true)}>
        <IconAlertTriangle size={16} aria-hidden />
        {writes.length} not saved
      </UnstyledButton>
      {open && (
        <SideDrawer
          title="Not saved"
          sub="The server refused these entries after you had made them offline. Enter them again where they are still needed."
          onClose={() => setOpen(false)}
        >
          <Stack gap="sm">
            {writes.map(write => (
              <Refusal key={write.id} write={write} />
            ))}
          </Stack>
        </SideDrawer>
      )}
    </>
  );
}
