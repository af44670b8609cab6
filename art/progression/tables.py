#!/usr/bin/env python3
"""Writes the long table of assets/data/economy.json: the card mode's miles.
Change the plan below, run it, then run simulate.py. Text outside the '>>>' and '<<<' marks is never touched."""
import json, pathlib, re

ECONOMY = pathlib.Path(__file__).parents[2] / "assets/data/economy.json"

# ---- card mode ------------------------------------------------------------------------------------------------------
SMALL_HC, BIG_HC, SMALL_WC, BIG_WC, SMALL_PC, BIG_PC = 1, 2, 4, 8, 16, 32  # the fuel pack (64) is never dealt: nobody keeps a balance of it

def five(x):
    return int(5 * round(x / 5))

def mile(n):
    """One mile. Miles 1, 5, 10, 15 ... are safe; every fifth pays like a good day, every thirtieth like a holiday."""
    leg = (n - 1) // 5                       # five miles from one safe place to the next
    jackpot, holiday = n % 5 == 0, n % 30 == 0
    worth = (1 + leg) * (12 if holiday else 5 if jackpot else 1.5 if n == 1 else 1)
    if n == 1:
        cards = ["Currency", "Currency", "Wildcard", "Wildcard"]
    elif jackpot:
        cards = ["Currency", "Currency", "Wildcard", "Customisation"]
    else:
        cards = [["Currency", "Currency", "Wildcard"], ["Currency", "Wildcard", "Customisation"]][n % 2] + ["Roadblock"]
    two = cards.count("Currency") == 2       # the first card takes the tier's first pack, the second its second
    best = min(3, leg // 2) + 2 * jackpot + 2 * holiday
    looks = [[60, 30, 10, 0, 0, 0, 0], [40, 30, 20, 10, 0, 0, 0], [20, 30, 25, 15, 10, 0, 0], [10, 20, 25, 20, 15, 10, 0],
             [0, 10, 20, 25, 20, 15, 10], [0, 0, 15, 20, 25, 20, 20], [0, 0, 0, 10, 25, 30, 35], [0, 0, 0, 0, 20, 30, 50]][best]
    return {"cards": cards,
            "currencyPrizeProbabilities": [70, 30] if two else [50, 30, 20],
            "currencyPrizes": [SMALL_HC + SMALL_WC, BIG_HC + BIG_WC] if two else [SMALL_WC, SMALL_HC, BIG_WC],
            "smallHCValue": five(40 * worth), "bigHCValue": five(90 * worth), "smallWCValue": five(30 * worth), "bigWCValue": five(70 * worth),
            "wildcardPrizeProbabilities": [60, 30, 10], "wildcardPrizes": [SMALL_PC, SMALL_PC + SMALL_WC, BIG_PC],
            "smallPCValue": five(35 * worth), "bigPCValue": five(90 * worth), "staminaValue": 0,
            "customisationProbabilities": looks}

def miles():
    return ['    "HighwayConfig": ['] + ["      " + json.dumps(mile(n)) + ("," if n < 90 else " ]") for n in range(1, 91)]

def write(mark, lines):
    text = ECONOMY.read_text()
    new, hits = re.subn(r"( *// >>> %s\b[^\n]*\n).*?( *// <<< %s\b)" % (mark, mark), lambda m: m[1] + "\n".join(lines) + "\n" + m[2], text, flags=re.S)
    assert hits == 1, "no place for " + mark
    ECONOMY.write_text(new)

if __name__ == "__main__":
    write("cards", miles())
