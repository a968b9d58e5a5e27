# Runs SQL on a SQLite file. The job comes as JSON on standard input, and what came of it goes out as JSON.
import json
import pathlib
import sqlite3
import sys

job = json.load(sys.stdin.buffer)


def cell(value):
    """What JSON holds without a loss, and hardly more of it than is shown."""
    if isinstance(value, bytes):
        return "X'" + value[:60].hex().upper() + "'"
    if isinstance(value, str):
        return value[:121]
    if isinstance(value, int) and abs(value) > 2**53 or value in (float("inf"), float("-inf")):
        return str(value)
    return value


def authorize(action, name, *_):
    # Also VACUUM INTO attaches the file that it makes. VACUUM itself attaches one without a name.
    if action == sqlite3.SQLITE_ATTACH and name != "" and not job["attach"]:
        return sqlite3.SQLITE_DENY
    # Dumps begin and commit by themselves. Here one transaction holds all, and nothing in it ends it.
    if action == sqlite3.SQLITE_TRANSACTION and in_script:
        return sqlite3.SQLITE_DENY if name == "ROLLBACK" else sqlite3.SQLITE_IGNORE
    return sqlite3.SQLITE_OK


in_script = False
try:
    place = pathlib.Path(job["db"]).absolute().as_uri()
    db = sqlite3.connect(f"{place}?mode={job['mode']}", uri=True, isolation_level=None)
    db.text_factory = lambda text: text.decode("utf-8", "replace")
    db.set_authorizer(authorize)
    if job["script"]:
        db.execute("BEGIN IMMEDIATE")
        in_script = True
        db.executescript(job["sql"])
        in_script = False
        db.execute("COMMIT")
        answer = {"changes": db.total_changes}
    else:
        found = db.execute(job["sql"])
        if found.description:
            rows = found.fetchmany(job["limit"] + 1)
            answer = {
                "columns": [column[0] for column in found.description],
                "rows": [[cell(value) for value in row] for row in rows[: job["limit"]]],
                "truncated": len(rows) > job["limit"],
            }
        else:
            answer = {"changes": db.total_changes}
        found.close()
    db.close()
except (sqlite3.Error, sqlite3.Warning) as error:
    sys.exit(f"{type(error).__name__}: {error}")
print(json.dumps(answer))
