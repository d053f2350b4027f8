import './files.css';

/** A place or a person in a narrow table: on two lines rather than beyond its edge. */
export const Wrapped = ({ text }: { text: string }) => <span className="mt-wrapped">{text}</span>;
