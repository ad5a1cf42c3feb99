import type { Call } from './talk';
import { Task } from './task';

/** An update counts as finished after so many ms: a long pause isn't begun again. */
const LONGEST = 30_000;

const nameOf = (kind: Call['kind'], id: number): string => `${kind === 'update'} ${id}`;

/** The tasks of a script, and the one that the current turn belongs to. */
export class Tasks {
  /** The current task. Undefined for what the script does by itself, as at its start or by a timer. */
  current?: Task;
  private open = new Map<string, Task>();
  /** Tasks whose handlers have finished. They may still have open requests. */
  private handled = new Set<Task>();
  /** Open requests with their task. */
  private asked = new Map<number, Task | undefined>();
  /** Open requests without a task. */
  asks = 0;
  private at = 0;

  constructor(
    /** Tells the service which update is being handled. */
    private tellAt: (update: number) => void,
    private through: (update: number) => void,
  ) {}

  get busy(): boolean {
    return this.open.size > 0;
  }

  begin({ id, kind, done }: Call): Task {
    const task = new Task(kind === 'update' ? id : 0, done);
    const name = nameOf(kind, id);
    this.open.set(name, task);
    task.end = () => {
      clearTimeout(timer);
      this.handled.delete(task);
      if (this.open.delete(name) && task.update) this.through(task.update);
    };
    const timer = setTimeout(task.end, LONGEST);
    return task;
  }

  /** All handlers of a task have finished. */
  finish(kind: Call['kind'], id: number): void {
    const task = this.open.get(nameOf(kind, id));
    if (task) this.handled.add(task);
  }

  ask(id: number): void {
    (this.current ?? this).asks++;
    this.asked.set(id, this.current);
  }

  /** Returns the task of a request that was answered. */
  answered(id: number): Task | undefined {
    const task = this.asked.get(id);
    if (this.asked.delete(id)) (task ?? this).asks--;
    return task;
  }

  /** Runs the script for a task. If that fails, the task's handlers never finish. */
  turn(task: Task | undefined, run: () => string | undefined): string | undefined {
    const update = task?.update ?? 0;
    if (update !== this.at) this.tellAt(update);
    this.at = update;
    this.current = task;
    const wrong = run();
    this.current = undefined;
    if (wrong && task) this.handled.add(task);
    for (const one of this.handled) if (!one.asks) one.end();
    return wrong;
  }
}
