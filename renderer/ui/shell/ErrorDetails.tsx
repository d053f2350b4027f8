/*
 * Turns whatever was thrown into text and shows it in a scrolling block.
 */
import { Code } from '@mantine/core';

function detailsOf(error: unknown): string {
  // An Error without a message gives its name; null or an empty string gives 'Unknown error'.
  const text = error instanceof Error ? error.message || String(error) : String(error || 'Unknown error');
  return error instanceof Error && error.stack ? `${text}\n\n${error.stack}` : text;
}

/** What somebody reads out to support. */
export function ErrorDetails({ error }: { error: unknown }) {
  return (
    <Code block mah={240} style={{ overflow: 'auto' }}>
      {detailsOf(error)}
    </Code>
  );
}
