import { Fragment } from 'react';

interface BreakableProps {
  children: string;
  /** Finds where a new line may begin. */
  before: RegExp;
}

/** An address has no spaces: where it needs a second line, that begins with "@example.com" and not with its last letter. */
export const Breakable = ({ children, before }: BreakableProps) =>
  children.split(before).map((part, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: parts of a text have no other key
    <Fragment key={at}>
      {at > 0 && <wbr />}
      {part}
    </Fragment>
  ));
