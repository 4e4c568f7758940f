export type LogLevel = 'Trace' | 'Error' | 'Warn' | 'Info' | 'Debug';

export interface LogRecord {
    readonly level: LogLevel;
    readonly message: unknown;
    readonly extras: Readonly<Record<string, string>>;
}

type Way = 'log' | 'error' | 'warn' | 'info' | 'debug' | 'trace';

/** Where each way of writing a line goes on the console, and its level. */
const WAYS: readonly (readonly [Way, Way, LogLevel])[] = [
    ['log', 'log', 'Trace'],
    ['error', 'error', 'Error'],
    ['warn', 'warn', 'Warn'],
    ['info', 'info', 'Info'],
    ['debug', 'log', 'Debug'],
    ['trace', 'log', 'Trace'],
];

/** Hands every line to `listener` after it was written. The answer ends that. */
export function captureConsole(listener: (level: LogLevel, args: readonly unknown[]) => void): () => void {
    const before = { ...console };
    const captured = WAYS.map(([way, target, level]) => {
        const write = (...args: unknown[]) => {
            before[target].apply(console, args);
            listener(level, args);
        };
        console[way] = write;
        return { way, write };
    });
    return () => {
        // Whoever has wrapped the console since keeps their place.
        for (const { way, write } of captured) if (console[way] === write) console[way] = before[way];
    };
}

export function logRecord(level: LogLevel, message: unknown, args: readonly unknown[]): LogRecord {
    const extras = new Map<string, string>();
    args.forEach((arg, at) => {
        const parts = isRecord(arg) ? Object.entries(arg) : [[`arg_${at}`, arg] as const];
        for (const [name, value] of parts) if (value != null) extras.set(name, toText(value));
    });
    return {
        level,
        message: typeof message === 'string' ? message : plain(message),
        extras: Object.fromEntries(extras),
    };
}

/** An error has no fields of its own to list; its text says more. */
function isRecord(value: unknown): value is object {
    return typeof value === 'object' && value !== null && !(value instanceof Error);
}

function toText(value: unknown): string {
    return isRecord(value) ? JSON.stringify(plain(value)) : String(value);
}

/** The value as JSON can carry it; what it can't, as objects that name each other, becomes a text. */
function plain(value: unknown): unknown {
    if (value instanceof Error) return String(value);
    try {
        return JSON.parse(JSON.stringify(value) ?? 'null');
    } catch {
        return String(value);
    }
}
