import type { Call } from './talk';
import { Task } from './task';

/** An update that takes longer counts as heard: a pause of hours isn't begun again. */
const LONGEST = 30_000;

const nameOf = (kind: Call['kind'], id: number): string => `${kind === 'update'} ${id}`;

/** What a script deals with at the same time, and which of it the present turn belongs to. */
export class Tasks {
  /** Whose turn it is. Nothing for what the script does by itself, as at its start and every hour. */
  current?: Task;
  private open = new Map<string, Task>();
  /** Those whose handlers are through. A question of theirs may still wait for its answer. */
  private handled = new Set<Task>();
  /** Questions without an answer, with the task that has asked. */
  private asked = new Map<number, Task | undefined>();
  /** How many of them belong to no task. */
  asks = 0;
  private at = 0;

  constructor(
    /** Tells which update the script deals with. */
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

  /** The handlers of something are through. */
  finish(kind: Call['kind'], id: number): void {
    const task = this.open.get(nameOf(kind, id));
    if (task) this.handled.add(task);
  }

  ask(id: number): void {
    (this.current ?? this).asks++;
    this.asked.set(id, this.current);
  }

  /** The task that has asked a question, which has its answer now. */
  answered(id: number): Task | undefined {
    const task = this.asked.get(id);
    if (this.asked.delete(id)) (task ?? this).asks--;
    return task;
  }

  /** Has the script work for a task. What breaks the turn leaves its handlers where they are, for good. */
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
