import { Combobox } from '@mantine/core';
import type { ReactNode } from 'react';

/** What an open list says in place of entries. A list for assistive technology must hold entries, so it is one. */
export function ListMessage({ children }: { children: ReactNode }) {
  return (
    <Combobox.Option value="" disabled opacity={1} c="dimmed" ta="center">
      {children}
    </Combobox.Option>
  );
}
