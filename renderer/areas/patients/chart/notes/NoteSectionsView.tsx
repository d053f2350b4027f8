import { notePoints, noteSections } from './chartNotes';

function Body({ text }: { text: string }) {
  const points = notePoints(text);
  if (points.length < 2) return text && <p>{text}</p>;
  return (
    <ul>
      {points.map((point, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a note never changes while it is read
        <li key={at}>{point}</li>
      ))}
    </ul>
  );
}

/** A clinical note, section by section where it has headings. */
export function NoteSectionsView({ text }: { text: string }) {
  const { intro, sections } = noteSections(text);
  return (
    <div className="pd-note">
      <Body text={intro} />
      {sections.map(({ heading, body }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same heading may come twice
        <section key={at}>
          <h5>{heading}</h5>
          <Body text={body} />
        </section>
      ))}
    </div>
  );
}
