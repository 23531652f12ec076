import {
  HttpBackend,
  HttpErrorResponse,
  type HttpRequest,
  HttpResponse,
  provideHttpClient,
} from '@angular/common/http';
import { from, switchMap, throwError } from 'rxjs';
import { isApiErrorBody } from './http.ts';

/**
 * A number is a refusal with that status (0: no answer), an `ApiError` one with a body. A function makes the answer
 * from what was sent along. Anything else is the body of an answer.
 */
type Answer = unknown;

/**
 * An API that gives the answers it was told to, in order, the last one again and again. `calls` lists what was
 * asked, `queries` and `bodies` what was sent along.
 */
export class FakeServer {
  readonly calls: string[] = [];
  readonly queries: string[] = [];
  readonly bodies: unknown[] = [];
  private readonly answers = new Map<string, Answer[]>();

  readonly providers = [
    provideHttpClient(),
    {
      provide: HttpBackend,
      useValue: {
        handle: (request: HttpRequest<unknown>) =>
          from(Promise.resolve(this.answerTo(request))).pipe(
            switchMap((answer) => {
              const refusal = refusalOf(answer);
              return refusal ? throwError(() => refusal) : [new HttpResponse({ status: 200, body: answer })];
            }),
          ),
      },
    },
  ];

  /** `call` is the verb and the path below the API's base; an answer may be a promise, to be settled later. */
  on(call: string, ...answers: Answer[]): this {
    this.answers.set(call, answers);
    return this;
  }

  private answerTo(request: HttpRequest<unknown>): Answer {
    const call = `${request.method} ${request.url.replace(/^.*?\/api\//, '/')}`;
    this.calls.push(call);
    this.queries.push(request.params.toString());
    this.bodies.push(request.body);
    const answers = this.answers.get(call) ?? [404];
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    return typeof answer === 'function' ? answer(request.body) : answer;
  }
}

function refusalOf(answer: Answer): HttpErrorResponse | null {
  if (typeof answer === 'number') return new HttpErrorResponse({ status: answer });
  return isApiErrorBody(answer) ? new HttpErrorResponse({ status: answer.statusCode, error: answer }) : null;
}
