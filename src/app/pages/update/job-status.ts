export interface TaskLog {
    readonly type: string;
    readonly text: string;
}

export interface UpdateTask {
    /** Identifies the task between two answers. */
    readonly name: string;
    readonly status: string;
    /** From 0 to 100. */
    readonly percent: number;
    readonly logs?: readonly TaskLog[];
}

/** How far a job of the server is; `status` is "completed" at its end. */
export interface JobStatus {
    readonly status: string;
    readonly tasks: readonly UpdateTask[];
}

/** A newer answer laid over what is shown: a task that it no longer names stays. */
export function mergeStatus(held: JobStatus | null, next: JobStatus): JobStatus {
    if (!held) return next;
    const tasks = [...held.tasks];
    for (const task of next.tasks ?? []) {
        const at = tasks.findLastIndex(({ name }) => name === task.name);
        if (at < 0) tasks.push(task);
        else tasks[at] = task;
    }
    return { status: next.status, tasks };
}
