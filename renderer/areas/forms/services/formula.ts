/*
 * Turns the text of a formula into tokens, the tokens into a syntax tree, and the tree into a
 * value for a set of answers. The parser throws an ExpressionError with a position, while
 * evaluateFormula, isMet and referencesOf go through a cache of trees and take an unreadable
 * formula as one without a value. During evaluation null stands for a missing value and passes
 * through most operations; "and", "or" and the branch that "if" leaves out are the exceptions.
 * Trees in the cache are shared between calls and must not be changed.
 */
import { counted } from '#core/display/counts';
import { timeNow } from '#core/kit/dates';
import type { FormAnswers } from './formDefinition';
import { answerOf } from './formRules';

/**
 * The depth limit bounds the recursion through brackets, calls, "not" and minus signs. A long
 * chain such as a + a + a opens no level but still grows a deep tree to the left, which only the
 * node limit holds back.
 */
export const FORMULA_LIMITS = { maxLength: 500, maxNodes: 200, maxDepth: 25 } as const;

/** How many values each function takes. */
export const FORMULA_FUNCTIONS = {
  min: [1, 20],
  max: [1, 20],
  round: [1, 2],
  abs: [1, 1],
  if: [3, 3],
  days_between: [2, 2],
  age_years: [0, 0],
} as const satisfies Record<string, readonly [fewest: number, most: number]>;

/**
 * A new entry in the table can be called at once, but it also needs its branch in
 * Evaluation.#call, whose last line takes the remaining names for functions of Math.
 */
export type FormulaFunction = keyof typeof FORMULA_FUNCTIONS;
type BinaryOperator = 'or' | 'and' | '==' | '!=' | '<' | '<=' | '>' | '>=' | '+' | '-' | '*' | '/';

/**
 * Brackets leave no node of their own; the shape of the tree alone carries the grouping.
 */
export type FormulaNode =
  | { kind: 'num'; value: number }
  | { kind: 'str'; value: string }
  | { kind: 'bool'; value: boolean }
  | { kind: 'ref'; name: string }
  | { kind: 'unary'; op: '-' | 'not'; arg: FormulaNode }
  | { kind: 'binary'; op: BinaryOperator; left: FormulaNode; right: FormulaNode }
  | { kind: 'call'; fn: FormulaFunction; args: FormulaNode[] };

/** What is wrong with a formula, and at which character. */
export class ExpressionError extends Error {
  override name = 'ExpressionError';

  constructor(
    message: string,
    readonly position: number,
  ) {
    super(message);
  }
}

interface Token {
  kind: 'num' | 'str' | 'name' | 'op' | 'end';
  /** The operator, word, number or text itself. */
  text: string;
  /**
   * Index into the formula, counted in UTF-16 units as string indexes are; for the end token it is
   * the length of the formula.
   */
  at: number;
}

/**
 * Matched exactly, so "AND" in capitals is an ordinary name, just as "TRUE" is.
 */
const WORD_OPERATORS = new Set(['and', 'or', 'not']);
/**
 * The sticky flag makes a match start exactly at lastIndex, so nothing unreadable is skipped over.
 * Operators of two characters stand before those of one, or "<=" would fall apart into "<" and a
 * stray "=". Text in quotes knows no escapes, but may hold the other kind of quote.
 */
const TOKEN =
  /(?<space>[ \t\n\r]+)|(?<num>\d+\.?\d*|\.\d+)|(?<name>[A-Za-z_]\w*)|(?<str>"[^"]*"|'[^']*')|(?<op>[=!<>]=|[-+*/()<>,])/y;

/**
 * The list closes with an "end" token, which lets the parser look at the current token without
 * checking for the end of the list.
 */
function tokensOf(formula: string): Token[] {
  const tokens: Token[] = [];
  for (let at = 0; at < formula.length; ) {
    // The expression is shared by all calls and a failed match resets its position, so the place
    // is set anew each time.
    TOKEN.lastIndex = at;
    const found = TOKEN.exec(formula)?.groups;
    if (!found) {
      // Taken by code point, so that a character made of two UTF-16 units appears whole in the
      // message.
      const character = String.fromCodePoint(formula.codePointAt(at)!);
      if (character === '"' || character === "'") throw new ExpressionError('Unclosed text in quotes', at);
      throw new ExpressionError(`Unexpected character "${character}"`, at);
    }
    const { num, name, str, op } = found;
    if (num) tokens.push({ kind: 'num', text: num, at });
    else if (name) tokens.push({ kind: WORD_OPERATORS.has(name) ? 'op' : 'name', text: name, at });
    else if (str) tokens.push({ kind: 'str', text: str.slice(1, -1), at });
    else if (op) tokens.push({ kind: 'op', text: op, at });
    // Spaces add no token but move on as well. Each alternative matches at least one character, so
    // the loop comes to an end.
    at = TOKEN.lastIndex;
  }
  return [...tokens, { kind: 'end', text: '', at: formula.length }];
}

function countText(name: string, [fewest, most]: readonly [number, number]): string {
  if (fewest !== most) return `${name}() takes ${fewest} to ${most} values`;
  return `${name}() takes ${counted(fewest, 'value')}`;
}

/**
 * Only the table's own keys count: with the "in" operator, "constructor" would pass for a
 * function.
 */
const isFunction = (name: string): name is FormulaFunction => Object.hasOwn(FORMULA_FUNCTIONS, name);

/**
 * Recursive descent with one method for each rank, from the loosest to the tightest: or, and, not,
 * comparison, sum, product, minus, single value. Hence "not 1 == 2" is not (1 == 2), and "-a * b"
 * is (-a) * b. A parser reads one list of tokens once.
 */
class Parser {
  #next = 0;
  #nodes = 0;
  #depth = 0;

  constructor(private readonly tokens: readonly Token[]) {}

  /**
   * The index stays inside the list because the end token is never taken: each #take() follows a
   * check for another kind.
   */
  get #token(): Token {
    return this.tokens[this.#next]!;
  }

  /**
   * The kind is checked too, so that a quoted "and" or "+" does not act as an operator.
   */
  #isAt(...operators: string[]): boolean {
    return this.#token.kind === 'op' && operators.includes(this.#token.text);
  }

  #take(): Token {
    return this.tokens[this.#next++]!;
  }

  /**
   * Each node passes through here to be counted. Children are made before their parent, so the
   * error points at the token after the part that went over the limit.
   */
  #make<Node extends FormulaNode>(node: Node): Node {
    this.#nodes += 1;
    if (this.#nodes > FORMULA_LIMITS.maxNodes)
      throw new ExpressionError('Formula is too long or complicated', this.#token.at);
    return node;
  }

  /**
   * Counts the levels that are open at the same time, so (1) + (2) is one level deep. After an
   * error the depth is not restored, since the parser is given up then.
   */
  #inside<Result>(parse: () => Result): Result {
    this.#depth += 1;
    if (this.#depth > FORMULA_LIMITS.maxDepth)
      throw new ExpressionError('Formula is nested too deeply', this.#token.at);
    const result = parse();
    this.#depth -= 1;
    return result;
  }

  #unexpected(): ExpressionError {
    const { kind, text, at } = this.#token;
    if (kind === 'end') return new ExpressionError('Formula ends too early', at);
    return new ExpressionError(`Unexpected "${kind === 'num' ? Number(text) : text}"`, at);
  }

  #close(): void {
    if (!this.#isAt(')')) throw new ExpressionError('Expected ")"', this.#token.at);
    this.#take();
  }

  whole(): FormulaNode {
    const node = this.#expression();
    // What is left over cannot belong to the formula: "a < b < c" stops at the second "<".
    if (this.#token.kind !== 'end') throw this.#unexpected();
    return node;
  }

  /** Parts of one kind joined by operators of one rank, grouped from the left. */
  #joined(operators: readonly BinaryOperator[], part: () => FormulaNode): FormulaNode {
    let left = part();
    while (this.#isAt(...operators)) {
      const op = this.#take().text as BinaryOperator;
      // The tree so far becomes the left side of the next one: 8 / 4 / 2 turns into (8 / 4) / 2
      // and gives 1.
      left = this.#make({ kind: 'binary', op, left, right: part() });
    }
    return left;
  }

  /**
   * The ranks that are handed over as values are arrow functions, so that they keep their "this".
   */
  #expression = (): FormulaNode => this.#joined(['or'], this.#andPart);
  #andPart = (): FormulaNode => this.#joined(['and'], this.#notPart);

  #notPart = (): FormulaNode => {
    if (!this.#isAt('not')) return this.#comparison();
    this.#take();
    // The operand is this same rank again, for "not not a". Such a chain has no brackets, so it
    // must count its depth here.
    return this.#make({ kind: 'unary', op: 'not', arg: this.#inside(this.#notPart) });
  };

  #comparison(): FormulaNode {
    const left = this.#sum();
    // There is no loop, so comparisons cannot be chained.
    if (!this.#isAt('==', '!=', '<', '<=', '>', '>=')) return left;
    const op = this.#take().text as BinaryOperator;
    return this.#make({ kind: 'binary', op, left, right: this.#sum() });
  }

  #sum = (): FormulaNode => this.#joined(['+', '-'], this.#product);
  #product = (): FormulaNode => this.#joined(['*', '/'], this.#unaryPart);

  #unaryPart = (): FormulaNode => {
    if (!this.#isAt('-')) return this.#primary();
    this.#take();
    return this.#make({ kind: 'unary', op: '-', arg: this.#inside(this.#unaryPart) });
  };

  #primary(): FormulaNode {
    const { kind } = this.#token;
    if (kind === 'num') return this.#make({ kind, value: Number(this.#take().text) });
    if (kind === 'str') return this.#make({ kind, value: this.#take().text });
    if (kind === 'name') return this.#named();
    if (!this.#isAt('(')) throw this.#unexpected();
    this.#take();
    const node = this.#inside(this.#expression);
    this.#close();
    return node;
  }

  /**
   * "true" and "false" are taken first and can never name a question. Any other name without a
   * bracket is a question, even if a function is called the same.
   */
  #named(): FormulaNode {
    const { text: name, at } = this.#take();
    if (name === 'true' || name === 'false') return this.#make({ kind: 'bool', value: name === 'true' });
    if (!this.#isAt('(')) return this.#make({ kind: 'ref', name });
    if (!isFunction(name)) throw new ExpressionError(`Unknown function "${name}"`, at);
    this.#take();
    const args = this.#inside(() => this.#values());
    this.#close();
    const counts = FORMULA_FUNCTIONS[name];
    // Checked after the closing bracket and reported at the function's name, so a missing comma,
    // as in "min(1 2)", is reported as a bracket problem instead.
    if (args.length < counts[0] || args.length > counts[1])
      throw new ExpressionError(countText(name, counts), at);
    return this.#make({ kind: 'call', fn: name, args });
  }

  #values(): FormulaNode[] {
    if (this.#isAt(')')) return [];
    // After a comma a value must follow: "min(1,)" fails at the bracket.
    const values = [this.#expression()];
    while (this.#isAt(',')) {
      this.#take();
      values.push(this.#expression());
    }
    return values;
  }
}

/** The syntax tree of a formula; fails with an `ExpressionError` that says what is wrong, and where. */
export function parseFormula(formula: unknown): FormulaNode {
  if (typeof formula !== 'string' || !formula.trim()) throw new ExpressionError('Formula is empty', 0);
  const { maxLength } = FORMULA_LIMITS;
  if (formula.length > maxLength)
    throw new ExpressionError(`Formula is longer than ${maxLength} characters`, maxLength);
  return new Parser(tokensOf(formula)).whole();
}

/** The codes that a formula names, each once, from left to right. */
export function formulaReferences(tree: FormulaNode): string[] {
  const names = (node: FormulaNode): string[] => {
    if (node.kind === 'ref') return [node.name];
    if (node.kind === 'unary') return names(node.arg);
    if (node.kind === 'binary') return [...names(node.left), ...names(node.right)];
    return node.kind === 'call' ? node.args.flatMap(names) : [];
  };
  // A Set keeps the order of first insertion, so a repeated name stays where it first stood.
  return [...new Set(names(tree))];
}

/** The texts with which a formula compares answers: `pain == "severe"`. */
export function formulaTexts(tree: FormulaNode): { name: string; text: string }[] {
  if (tree.kind === 'unary') return formulaTexts(tree.arg);
  if (tree.kind === 'call') return tree.args.flatMap(formulaTexts);
  if (tree.kind !== 'binary') return [];
  const { op, left, right } = tree;
  // Both orders count: "severe" == pain gives the same pair as pain == "severe". Anything else is
  // searched on both sides.
  const [name, text] = left.kind === 'ref' ? [left, right] : [right, left];
  const isCompared = (op === '==' || op === '!=') && name.kind === 'ref' && text.kind === 'str';
  return isCompared
    ? [{ name: name.name, text: text.value }]
    : [...formulaTexts(left), ...formulaTexts(right)];
}

/** Null: there is no value, because something it needs was not answered. */
export type FormulaValue = number | string | boolean | null;
type DateLike = string | Date | null | undefined;

export interface FormulaOptions {
  patientBirthDate?: DateLike;
  now?: Date;
}

/**
 * Of several choices only the first counts. Zero and false are answers, while blank text, an empty
 * list and a coded object are no value.
 */
function answeredValue(answer: unknown): FormulaValue {
  if (Array.isArray(answer)) return answer.length > 0 ? String(answer[0]) : null;
  if (typeof answer === 'string') return answer.trim() ? answer : null;
  return typeof answer === 'number' || typeof answer === 'boolean' ? answer : null;
}

/**
 * "|| 0" turns minus zero into plain zero; NaN and the infinities become null.
 */
const finite = (value: number): number | null => (Number.isFinite(value) ? value || 0 : null);

function numberOf(value: FormulaValue): number | null {
  if (value === null) return null;
  // Number(' ') would be 0, so blank text is caught first. '12' gives 12, and '12 kg' gives null.
  return typeof value === 'string' && !value.trim() ? null : finite(Number(value));
}

const isTrue = (value: FormulaValue): boolean =>
  typeof value === 'string' ? !['', 'false', 'no'].includes(value) : Boolean(value);

/** A day alone is midnight UTC, so that days are told apart alike in every time zone. */
function timeOf(value: DateLike | FormulaValue): number | null {
  if (value instanceof Date) return finite(value.getTime());
  // The pattern keeps Date from making a day out of text such as '12'.
  return typeof value === 'string' && /^\s*\d{4}-\d\d-\d\d/.test(value)
    ? finite(new Date(value.trim()).getTime())
    : null;
}

function ageInYears(birthDate: DateLike, now: Date): number | null {
  const time = timeOf(birthDate);
  if (time === null) return null;
  const born = new Date(time);
  // Somebody born on 29 February has the birthday on 1 March in other years, because day 28 is
  // still before 29.
  const isBeforeBirthday =
    now.getUTCMonth() < born.getUTCMonth() ||
    (now.getUTCMonth() === born.getUTCMonth() && now.getUTCDate() < born.getUTCDate());
  const years = now.getUTCFullYear() - born.getUTCFullYear() - (isBeforeBirthday ? 1 : 0);
  return years < 0 ? null : years;
}

/** Halves go away from zero; 1.005 counts as the half that it was written as. */
function rounded(value: number, decimals: number): number | null {
  // Decimals are kept between 0 and 6, so round(1234.5678, 9) works with six.
  const scale = 10 ** Math.min(6, Math.max(0, Math.trunc(decimals)));
  // 1.005 * 100 comes out slightly below 100.5; fifteen significant digits bring it back to 100.5,
  // and adding 0.5 and cutting off gives 101, hence 1.01.
  const scaled = Number((Math.abs(value) * scale).toPrecision(15));
  return finite((Math.sign(value) * Math.floor(scaled + 0.5)) / scale);
}

class Evaluation {
  constructor(
    private readonly answers: FormAnswers,
    private readonly options: FormulaOptions,
  ) {}

  of(node: FormulaNode): FormulaValue {
    if (node.kind === 'ref') return answeredValue(answerOf(this.answers, node.name));
    if (node.kind === 'unary') return this.#unary(node.op, this.of(node.arg));
    if (node.kind === 'binary') return this.#binary(node.op, node.left, node.right);
    return node.kind === 'call' ? this.#call(node.fn, node.args) : node.value;
  }

  #unary(op: '-' | 'not', value: FormulaValue): FormulaValue {
    if (op === 'not') return value === null ? null : !isTrue(value);
    const number = numberOf(value);
    return number === null ? null : finite(-number);
  }

  #binary(op: BinaryOperator, left: FormulaNode, right: FormulaNode): FormulaValue {
    const a = this.of(left);
    // The right side is handed over as a node, not as a value, so that it is worked out only when
    // the left side does not decide.
    if (op === 'and' || op === 'or') return this.#logic(op === 'or', a, right);
    const b = this.of(right);
    if (op === '==' || op === '!=') {
      // Comparing with a missing answer is neither true nor false.
      if (a === null || b === null) return null;
      return isSame(a, b) === (op === '==');
    }
    // Order is a matter of numbers alone: two texts that are no numbers, dates included, give null
    // with "<".
    const [x, y] = [numberOf(a), numberOf(b)];
    return x === null || y === null ? null : compute(op, x, y);
  }

  /** One side alone may decide: then the other is not looked at, and may be without a value. */
  #logic(decides: boolean, a: FormulaValue, right: FormulaNode): FormulaValue {
    // "x and false" is false even when x is missing, whereas "x and true" stays null, since x
    // would have decided.
    if (a !== null && isTrue(a) === decides) return decides;
    const b = this.of(right);
    if (b !== null && isTrue(b) === decides) return decides;
    return a === null || b === null ? null : !decides;
  }

  #call(fn: FormulaFunction, args: readonly FormulaNode[]): FormulaValue {
    if (fn === 'age_years') return ageInYears(this.options.patientBirthDate, this.options.now ?? timeNow());
    if (fn === 'if') {
      const test = this.of(args[0]!);
      // Only the chosen branch is worked out, so a missing value in the other does no harm.
      return test === null ? null : this.of(args[isTrue(test) ? 1 : 2]!);
    }
    const values = args.map(arg => this.of(arg));
    if (fn === 'days_between') {
      const [from, to] = values.map(timeOf);
      // Tested by type, since 0 is a valid time: the start of 1970.
      return typeof from !== 'number' || typeof to !== 'number' ? null : days(to - from);
    }
    const numbers = values.map(numberOf).filter(number => number !== null);
    // One missing value leaves the whole call without one: max(3, x) does not fall back to 3.
    if (numbers.length < values.length) return null;
    const [first = 0, second = 0] = numbers;
    if (fn === 'round') return rounded(first, second);
    return fn === 'abs' ? Math.abs(first) : Math[fn](...numbers);
  }
}

const days = (time: number) => finite(Math.round(time / 86_400_000));

function isSame(a: string | number | boolean, b: string | number | boolean): boolean {
  // '5' == 5 holds as numbers. Once a boolean is involved the texts are compared, so true ==
  // 'true' holds and 1 == true does not.
  const areNumbers = typeof a !== 'boolean' && typeof b !== 'boolean';
  const [x, y] = [numberOf(a), numberOf(b)];
  return areNumbers && x !== null && y !== null ? x === y : String(a) === String(b);
}

function compute(op: BinaryOperator, x: number, y: number): FormulaValue {
  switch (op) {
    case '<':
      return x < y;
    case '<=':
      return x <= y;
    case '>':
      return x > y;
    case '>=':
      return x >= y;
    case '+':
      return finite(x + y);
    case '-':
      return finite(x - y);
    case '*':
      return finite(x * y);
    default:
      return y === 0 ? null : finite(x / y);
  }
}

/** A form works its formulas out at every key: each is taken apart once. */
const trees = new Map<string, FormulaNode | null>();

function treeOf(formula: string): FormulaNode | null {
  let tree = trees.get(formula);
  // Undefined means not yet tried; null is kept for a formula that cannot be read, so that it is
  // not parsed again each time.
  if (tree === undefined) {
    try {
      tree = parseFormula(formula);
    } catch {
      tree = null;
    }
    // Emptying the map costs only time, as a tree can be built again from its text.
    if (trees.size >= 1000) trees.clear();
    trees.set(formula, tree);
  }
  return tree;
}

/** The codes that a formula names; none of one that cannot be read. */
export function referencesOf(formula = ''): string[] {
  const tree = treeOf(formula);
  return tree ? formulaReferences(tree) : [];
}

/** What a formula gives for these answers; null too for one that cannot be read. */
export function evaluateFormula(
  formula: string,
  answers: FormAnswers | null | undefined,
  options: FormulaOptions = {},
): FormulaValue {
  const tree = treeOf(formula);
  return tree && new Evaluation(answers ?? {}, options).of(tree);
}

/** Whether a condition holds, as `if()` takes it: an answer of "no" is none. */
export const isMet = (...[formula, answers, options]: Parameters<typeof evaluateFormula>): boolean =>
  isTrue(evaluateFormula(formula, answers, options));
